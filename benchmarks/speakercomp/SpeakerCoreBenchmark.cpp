#include <algorithm>
#include <random>

#include <benchmark/benchmark.h>

#include "speakercomp/core/SpeakerCompCore.h"

using namespace speakercomp;

// Arguments: channels; 0 for the default settings, 1 for twelve bands, loudness, high-pass and bass limiter.
static void SpeakerCore(benchmark::State& state) {
    constexpr int kFrames = 256, kRate = 48000;
    const auto channels = static_cast<int>(state.range(0));
    CSpeakerCompCore core({.channelCount = channels, .wideSamples = true});
    core.SetFormat({.channelCount = channels, .sampleRate = kRate});
    SpeakerCompSettings settings;
    if (state.range(1) != 0) {
        settings.loudness.enable = 1;
        settings.bassThreshold.fill(80);
        for (FilterBlock& block : settings.filters) {
            block.highPass = 40;
            std::fill_n(block.bands.begin(), 12, PeakingBand{.level = 52});
        }
    }
    core.ApplySettings(settings);
    core.ApplyLive({.volume = 75});

    CChannelRows in(channels, kFrames), out(channels, kFrames);
    std::minstd_rand noise;
    for (int c = 0; c < channels; ++c) std::generate_n(in[c], kFrames, [&] { return int(noise() >> 9) - (1 << 21); });
    for (auto _ : state) core.Process(in.Get(), out.Get(), kFrames);
    state.counters["x real time"] = {double{kFrames} / kRate, benchmark::Counter::kIsIterationInvariantRate};
}
BENCHMARK(SpeakerCore)->ArgsProduct({{2, 8}, {0, 1}});
