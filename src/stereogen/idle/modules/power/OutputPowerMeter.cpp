#include "stereogen/idle/modules/power/OutputPowerMeter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "stereogen/idle/modules/power/PowerSubLimiter.h"

namespace {

// What is far beyond full scale, or no number, is a fault and not a signal.
float as_sent(float sample) {
    return std::abs(sample) < 4e8f ? std::clamp(sample, -32768.0f, 32767.0f) : 0;
}

}  // namespace

void OutputPowerMeter::begin_block(uint32_t number, float rate) {
    current_ = &measurements_[number % measurements_.size()];
    *current_ = {.block = number, .rate = rate};
}

void OutputPowerMeter::add_output_pair(float left, float right) {
    const std::complex<float> sample(as_sent(left), as_sent(right));
    add(mpx_power_of(sample), std::max(std::abs(sample.real()), std::abs(sample.imag())));
}

void OutputPowerMeter::add_output_sample(float composite) {
    const float sample = as_sent(composite);
    add(sample * sample, std::abs(sample));
}

void OutputPowerMeter::add(float energy, float peak) {
    current_->energy += energy;
    current_->peak = std::max(current_->peak, peak);
    chunk_energy_ += energy;
    if (++chunk_fill_ < kChunkSamples) return;
    chunk_fill_ = 0;
    current_->chunk_energies.at(current_->chunk_count++) = static_cast<int64_t>(std::exchange(chunk_energy_, 0));
}

const OutputPowerMeter::Measurement* OutputPowerMeter::due_at(uint32_t number, float rate) const {
    const uint32_t block = number - kLagBlocks;
    const Measurement& measurement = measurements_[block % measurements_.size()];
    return measurement.block == block && measurement.rate == rate ? &measurement : nullptr;
}
