#include <vector>

#include <benchmark/benchmark.h>

#include "nfprocbase/audio/asio/ASIOSampleConversion.h"

namespace {

constexpr int kFrames = 1024;

void ConvertInput(benchmark::State& state) {
    const std::vector<int32_t> source(kFrames, 123456789);
    std::vector<int32_t> dest(kFrames);
    for (auto _ : state) {
        ConvertDriverInput(platform::SoundSampleType::Int32, source.data(), dest.data(), kFrames, ChannelScale::Bits24,
                           static_cast<int>(state.range(0)), 1);
        benchmark::DoNotOptimize(dest.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(ConvertInput)->ArgName("gain")->Arg(kUnityChannelGain)->Arg(kUnityChannelGain / 2);

void ConvertOutput(benchmark::State& state) {
    const std::vector<int32_t> source(kFrames, 1234567);
    std::vector<int32_t> dest(kFrames);
    int32_t rampState = kUnityRampState;
    for (auto _ : state) {
        ConvertDriverOutput(platform::SoundSampleType::Int32, source.data(), dest.data(), kFrames, ChannelScale::Bits24,
                            static_cast<int>(state.range(0)), rampState);
        benchmark::DoNotOptimize(dest.data());
        benchmark::ClobberMemory();
    }
}
BENCHMARK(ConvertOutput)->ArgName("gain")->Arg(kUnityChannelGain)->Arg(kUnityChannelGain / 2);

}  // namespace
