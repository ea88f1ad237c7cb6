#include "stereogen/idle/modules/PhaseRotator.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "stereogen/base/buffers/ScratchPool.h"

namespace {

constexpr float kRateWhenUnset = 44100.0f;
constexpr int kLowestRippleOrder = 11;
constexpr float kRippleStartHz = 200.0f;

}  // namespace

PhaseRotator::PhaseRotator(const PhaseRotatorSettings& settings) : settings_(settings) {
    set_fft_order(12);
    update_table();
}

void PhaseRotator::update_table() {
    const TableKey wanted{
        sample_rate,      fft_size,           std::max(1.0f, settings_.low_hz), std::max(1.0f, settings_.high_hz),
        settings_.amount, settings_.smoothing};
    if (wanted == built_for_) return;
    built_for_ = wanted;

    const double rate = sample_rate == 0 ? kRateWhenUnset : sample_rate;
    const double low = wanted.low_hz, high = wanted.high_hz, amount = wanted.amount, smoothing = wanted.smoothing;
    double frequency = low;  // smoothed across the bins
    double ripple_phase = 0;
    for (int i = 0; i < half_size; ++i) {
        const double f = i * rate / fft_size;
        frequency = frequency * smoothing + std::max(f, low) * (1 - smoothing);
        double ripple = 0;
        if (fft_order >= kLowestRippleOrder) {
            const double above = std::max(0.0, f - kRippleStartHz);
            ripple_phase += 40.96 / fft_size / (0.0005 * above + 0.2);
            ripple = std::min(1.0, 8.75e-5 * above) * std::sin(2 * std::numbers::pi * ripple_phase);
        }
        const double half_cycles = 2 * amount - 2 * high * amount / (frequency + high - low) + ripple;
        cosine_[i] = static_cast<float>(std::cos(std::numbers::pi * half_cycles));
        sine_[i] = static_cast<float>(std::sin(std::numbers::pi * half_cycles));
    }
}

void PhaseRotator::rotate_channels(ScratchSet& scratch, float* channels, int count, bool& direction) {
    BindScratch(scratch);
    for (int i = 0; i < count; ++i) {
        const int channel = direction ? count - 1 - i : i;
        rotate(channels + channel * ScratchPool::kRowFloats);
    }
    direction = !direction;
}

void PhaseRotator::rotate(float* channel) const {
    ForwardFftInPlace(channel, fft_order);
    for (int k = 0; k < half_size; ++k) {
        const float re = channel[2 * k], im = channel[2 * k + 1];
        channel[2 * k] = re * cosine_[k] + im * sine_[k];
        channel[2 * k + 1] = im * cosine_[k] - re * sine_[k];
    }
    InverseFftInPlace(channel, fft_order);
}
