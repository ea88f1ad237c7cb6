#pragma once

#include <algorithm>
#include <cmath>
#include <span>
#include <vector>

#include "glisseo/core/GlisseoCore.h"
#include "support/AnyBlocks.h"
#include "support/Signals.h"

inline constexpr int kRate = 48000, kBlock = 256;
inline constexpr double kFullScale = 0x1p23;

// A core as the engine has it, with settings to change before `Start`.
struct CoreSetup {
    CoreSetup() {
        init.channels = 2;
        init.samples24 = true;
        init.finalLimiterOption = init.multibandCompressors = false;
        settings.numBands = 4;
        settings.infRatioAboveThresh = {};
        mode.latencyMode = kLowLatency;
        mode.finalLimiters = 0;
    }

    void UseFinalLimiter() {
        init.finalLimiterOption = true;
        mode.finalLimiters = 1;
    }

    std::unique_ptr<CGlisseoCore> Start() const {
        auto core = std::make_unique<CGlisseoCore>(init);
        core->SetFormat({.channels = init.channels, .sampleRate = kRate});
        core->ApplySettings(settings, mode);
        return core;
    }

    GlisseoCoreInit init;
    GlisseoSettings settings;
    GlisseoMode mode;
};

inline std::vector<int32_t> Tone(double seconds, double hz, double dbfs) {
    return signals::ToInt(
        signals::Sine(static_cast<int>(seconds * kRate), hz, kRate, kFullScale * std::pow(10, dbfs / 20)));
}

// A chord with a tone in every band, at this peak level.
inline std::vector<int32_t> Chord(double seconds, double dbfs) {
    std::vector<int32_t> sum(static_cast<size_t>(seconds * kRate));
    for (const double hz : {41.0, 130.0, 997.0, 7001.0}) {
        const std::vector<int32_t> tone = Tone(seconds, hz, dbfs - 12);
        std::transform(sum.begin(), sum.end(), tone.begin(), sum.begin(), std::plus());
    }
    return sum;
}

template <class Processor>
Rows Play(Processor& processor, const Rows& input, int block = kBlock) {
    return RunInBlocks(input, input.size(), block, [&](auto in, auto out, int n) { processor.Process(in, out, n); });
}

template <class Processor>
std::vector<int32_t> PlayStereo(Processor& processor, const std::vector<int32_t>& mono, int block = kBlock) {
    return Play(processor, {mono, mono}, block)[0];
}

// RMS of the last quarter of a second.
inline double FinalDbfs(const std::vector<int32_t>& signal) {
    return signals::Db(signals::Rms(std::span(signal).last(kRate / 4)) / kFullScale);
}

inline double PeakOf(std::span<const int32_t> signal) {
    const auto [lowest, highest] = std::ranges::minmax(signal);
    return std::max(-static_cast<double>(lowest), static_cast<double>(highest));
}

// The largest second difference against the peak. A low tone has next to none; a step has its own height.
inline double RoughnessOf(std::span<const int32_t> signal) {
    double largest = 0;
    for (size_t i = 2; i < signal.size(); ++i)
        largest = std::max(largest, std::abs(1.0 * signal[i] - 2.0 * signal[i - 1] + signal[i - 2]));
    return largest / PeakOf(signal);
}
