#include <ebur128.h>

#include "RealTime.h"
#include "glisseo/loudness/Itu1770.h"

// Both meters give the momentary, short-term and integrated loudness, the loudness range and the peaks of two channels.
// Ours computes all readings with every block; the other one is asked ten times a second.
namespace {

void Loudness(benchmark::State& state, bool truePeak) {
    Itu1770Settings settings;
    settings.channels = 2;
    settings.samples24 = true;
    settings.truePeak = truePeak;
    settings.windowMs = {3000, -2, 0, 0, 0, 0, 0, 0, 0, 400};
    CItu1770 meter;
    meter.Init(settings);
    const std::vector<int32_t> signal = ProgrammeInt();
    const int32_t* const channels[] = {signal.data(), signal.data()};
    for (auto _ : state) meter.Process(channels, 2, kBlock);
    CountChannels(state, 2);
}

void Libebur128(benchmark::State& state, int peakMode) {
    ebur128_state* meter =
        ebur128_init(2, 48000, EBUR128_MODE_S | EBUR128_MODE_I | EBUR128_MODE_LRA | EBUR128_MODE_HISTOGRAM | peakMode);
    std::vector<int> frames;
    for (const int32_t sample : ProgrammeInt()) frames.insert(frames.end(), 2, sample * 256);
    int blocks = 0;
    for (auto _ : state) {
        ebur128_add_frames_int(meter, frames.data(), kBlock);
        if (++blocks % 9 != 0) continue;
        double value = 0;
        ebur128_loudness_momentary(meter, &value);
        benchmark::DoNotOptimize(value);
        ebur128_loudness_shortterm(meter, &value);
        benchmark::DoNotOptimize(value);
    }
    ebur128_destroy(&meter);
    CountChannels(state, 2);
}

void LoudnessWithSamplePeak(benchmark::State& state) {
    Loudness(state, false);
}
void LoudnessWithTruePeak(benchmark::State& state) {
    Loudness(state, true);
}
void Libebur128WithSamplePeak(benchmark::State& state) {
    Libebur128(state, EBUR128_MODE_SAMPLE_PEAK);
}
void Libebur128WithTruePeak(benchmark::State& state) {
    Libebur128(state, EBUR128_MODE_TRUE_PEAK);
}
BENCHMARK(LoudnessWithSamplePeak);
BENCHMARK(Libebur128WithSamplePeak);
BENCHMARK(LoudnessWithTruePeak);
BENCHMARK(Libebur128WithTruePeak);

}  // namespace
