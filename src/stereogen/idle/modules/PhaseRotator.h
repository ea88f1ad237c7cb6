#pragma once

#include <array>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ChainIdleSettings.h"

// Turns the phase of the spectrum by an amount that grows with frequency and leaves magnitudes alone, so that one-sided
// waveforms become symmetrical. Above 200 Hz a small ripple is added to the curve at FFT orders from 11 up.
//
// The chain sets sample rate and FFT order (12 at most) before every block.
class PhaseRotator : public StGenModule {
public:
    explicit PhaseRotator(const PhaseRotatorSettings& settings);

    void Reset() override {}

    void update_table();  // does nothing while rate, order and settings stay the same

    // In place; the channels stand ScratchPool::kRowFloats apart. The direction says whether the first channel comes
    // first, and turns with every call.
    void rotate_channels(ScratchSet& scratch, float* channels, int count, bool& direction);

private:
    static constexpr int kMaxBins = 2048;

    struct TableKey {
        float rate = -1;
        int size = 0;
        float low_hz = 0, high_hz = 0, amount = 0, smoothing = 0;
        bool operator==(const TableKey&) const = default;
    };

    void rotate(float* channel) const;

    const PhaseRotatorSettings& settings_;
    TableKey built_for_;
    std::array<float, kMaxBins> cosine_;
    std::array<float, kMaxBins> sine_;
};
