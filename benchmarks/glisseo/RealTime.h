#pragma once

#include <cmath>
#include <cstdint>
#include <vector>

#include <benchmark/benchmark.h>

// Speed as the number of channels that one core processes in real time at 48 kHz.
inline constexpr int kBlock = 512;

inline void CountChannels(benchmark::State& state, int channels, int samples = kBlock) {
    const double seconds = static_cast<double>(state.iterations()) * channels * samples / 48000;
    state.counters["channels"] = benchmark::Counter(seconds, benchmark::Counter::kIsRate);
}

// Two tones and a little noise at a quarter of full scale.
inline std::vector<int32_t> ProgrammeInt(int samples = kBlock) {
    std::vector<int32_t> signal(static_cast<size_t>(samples));
    uint32_t noise = 1;
    for (size_t i = 0; i < signal.size(); ++i) {
        noise = noise * 196314165 + 907633515;
        const double t = static_cast<double>(i);
        signal[i] = static_cast<int32_t>(1.5e6 * std::sin(t * 0.05) + 5e5 * std::sin(t * 0.7)) +
                    static_cast<int32_t>(noise >> 20);
    }
    return signal;
}

inline std::vector<float> Programme(int samples = kBlock) {
    const std::vector<int32_t> signal = ProgrammeInt(samples);
    return {signal.begin(), signal.end()};
}
