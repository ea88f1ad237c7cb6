#include "stereogen/idle/clip/AdaptiveClipper.h"

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr float kLowestCarriedGain = 0.25f;  // a deeper dip doesn't drag its neighbours down further

}  // namespace

void AdaptiveClipper::StepTable::update(float time_ms, float samples_per_ms) {
    const float slowest = 1 / std::max(1.0f, time_ms * samples_per_ms);
    if (slowest == slowest_) return;
    slowest_ = slowest;
    for (size_t k = 0; k < steps_.size(); ++k) steps_[k] = std::pow(slowest, static_cast<float>(k) / 256);
}

void AdaptiveClipper::measure_density(const float* signal, const float* ceiling, float level, int rate) {
    const ClipCoreSettings& settings = context_.settings;
    const int count = context_.format.size() * rate;
    const float samples_per_period = static_cast<float>(rate) * context_.format.sample_rate / settings.adaptive_window;
    const int reach = static_cast<int>(vec::bounded(0.25f * samples_per_period + 0.5f, 1, count)) - 1;

    double overshoot_sum = 0, ceiling_sum = 0;
    const auto slide = [&](int i, double sign) {
        if (i < 0 || i >= count) return;
        const float limit = level * ceiling[i / rate];
        overshoot_sum += sign * (signal[i] - vec::bounded(signal[i], -limit, limit)) / level;
        ceiling_sum += sign * ceiling[i / rate];
    };
    for (int i = 0; i < reach; ++i) slide(i, 1);
    for (int i = 0; i < count; ++i) {
        slide(i + reach, 1);
        const auto density = static_cast<float>(4 * std::abs(overshoot_sum) / ceiling_sum);
        density_[i] = vec::unit(density * settings.adaptive_slope + settings.adaptive_offset);
        slide(i - reach, -1);
    }
}

float& AdaptiveClipper::remembered_density() {
    if (!history_) history_.emplace(context_.memory->adaptive_history, context_.block_record->turn);
    AdaptiveHistory& history = **history_;
    return history[clips_in_block_++ % history.size()];
}

void AdaptiveClipper::adaptive_clip(float* signal, const float* ceiling, float level, int rate) {
    const ClipCoreSettings& settings = context_.settings;
    const int count = context_.format.size() * rate;
    const float samples_per_ms = context_.format.sample_rate * static_cast<float>(rate) * 0.001f;
    attack_.update(settings.adaptive_attack_ms, samples_per_ms);
    release_.update(settings.adaptive_release_ms, samples_per_ms);
    measure_density(signal, ceiling, level, rate);

    float carried = 1;
    for (int i = count - 1; i >= 0; --i) {
        const float limit = ceiling[i / rate];
        const float fitting = level * limit / std::max(0.001f, std::abs(signal[i]));
        gain_[i] = std::min({1.0f, carried + attack_(density_[i]) / (limit * limit), fitting});
        carried = std::max(kLowestCarriedGain, gain_[i]);
    }

    const ChainBlockRecord& record = *context_.block_record;
    const int next_block_start = std::max(record.ring_offset, record.block_total - record.ring_offset) * rate;
    const float fall = 1 / (samples_per_ms * settings.adaptive_fall_ms);
    float& remembered = remembered_density();
    float density = std::max(density_[0], remembered);
    for (int i = 1; i < count; ++i) {
        density = vec::greater(density - fall, density_[i]);
        if (i == next_block_start) remembered = density;
        const float limit = ceiling[i / rate];
        const float gain = std::min(gain_[i], carried + release_(density) / (limit * limit));
        signal[i] *= gain;
        carried = std::max(kLowestCarriedGain, gain);
    }
}

void AdaptiveClipper::end_block() {
    history_.reset();
    clips_in_block_ = 0;
}
