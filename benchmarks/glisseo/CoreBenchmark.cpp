#include "RealTime.h"
#include "glisseo/core/GlisseoCore.h"
#include "glisseo/mixing/ChannelRows.h"
#include "platform/threads/Thread.h"

namespace {

// Stereo at 48 kHz. Arguments: bands, block length, and 1 for all stages that the engine leaves out.
void Core(benchmark::State& state) {
    platform::SetFlushToZero();
    const int block = static_cast<int>(state.range(1));
    const bool everything = state.range(2);
    CGlisseoCore core({.channels = 2,
                       .samples24 = true,
                       .finalLimiterOption = everything,
                       .multibandCompressors = everything,
                       .loudnessLimiter = everything});
    core.SetFormat({.channels = 2, .sampleRate = 48000});
    GlisseoSettings settings;
    GlisseoMode mode{.latencyMode = everything ? kPhaseLinear : kLowLatency};
    settings.numBands = static_cast<int16_t>(state.range(0));
    settings.mbcompEnable = settings.stereoEnhancerEnable = settings.loudnessLimiterEnable = everything;
    settings.wb[1].enable = settings.wb[2].enable = settings.ngRange = everything;
    core.ApplySettings(settings, mode);

    constexpr int kLength = 1 << 16;
    const std::vector<int32_t> programme = ProgrammeInt(2 * kLength);
    const CChannelRows out(2, block);
    int done = 0;
    for (auto _ : state) {
        const int32_t* const in[] = {&programme[done], &programme[done + kLength]};
        core.Process(in, out.Get(), block);
        done = (done + block) % kLength;
    }
    const double hundredths = static_cast<double>(state.iterations()) * block / 48000 / 100;
    state.counters["percent"] =
        benchmark::Counter(hundredths, benchmark::Counter::kIsRate | benchmark::Counter::kInvert);
}
BENCHMARK(Core)->ArgsProduct({{2, 3, 4, 5, 6, 7}, {256}, {0}})->Args({4, 64, 0})->Args({7, 256, 1});

}  // namespace
