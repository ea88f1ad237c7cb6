#include <chrono>
#include <cmath>
#include <vector>

#include <benchmark/benchmark.h>

#include "stereogen/feed/StGenState.h"

// The whole generator as the engine sets it up, fed as fast as it goes, at 48 kHz. Percent of real time: 100 would be
// just fast enough. The argument is the number of worker threads.
namespace {

constexpr int kHop = 2560;
constexpr double kRate = 48000;

void WholeGenerator(benchmark::State& state) {
    StGenHandle handle;
    if (!StGen_CreateInstance(handle, {})) return state.SkipWithError("no generator");
    StGen_GetState(handle).EditSettings([&](StGenSettings& settings) {
        settings.set_up({.workerThreads = static_cast<int>(state.range(0))});
        settings.chain.mode.demodClipOn = true;
    });
    std::vector<std::complex<float>> input(kHop), output(8 * kHop);
    for (int i = 0; i < kHop; ++i) {
        const auto x = static_cast<float>(i);
        input[i] = {8000 * std::sin(0.1f * x), 9000 * std::sin(0.3f * x)};
    }
    StGenBlock block{.inputCount = kHop, .inputRate = kRate, .input = input.data(), .output = output};
    for (int i = 0; i < 10; ++i) StGen_ProcessBlock(handle, block);

    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) StGen_ProcessBlock(handle, block);
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    const double audio_seconds = static_cast<double>(state.iterations()) * kHop / kRate;
    state.counters["percent_of_real_time"] = 100 * elapsed.count() / audio_seconds;
}
BENCHMARK(WholeGenerator)->Arg(0)->Arg(1)->Arg(2)->Arg(4)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace
