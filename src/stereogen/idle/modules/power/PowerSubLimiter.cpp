#include "stereogen/idle/modules/power/PowerSubLimiter.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"

namespace {

constexpr float kLevelPerRms = 3.2998314f;
constexpr float kCoefficientRate = 44100;
constexpr float kLargestGain = 4e27f;
constexpr int kLongestBlockWithoutLookAhead = 512;

float sound_gain(float gain) {
    return std::abs(gain) < kLargestGain ? gain : 1;
}

}  // namespace

void PowerSubLimiter::Reset() {
    static_cast<PowerSubLimiterSettings&>(*this) = {};
    channels_ = {};
    std::fill(overlap_history_.begin(), overlap_history_.end(), Sample());
}

void PowerSubLimiter::process(const ChainBlockRecord& block, const Sample* key, const Sample* x, Sample* out) {
    sample_rate = block.sample_rate;
    for (Channel& channel : channels_) {
        channel.block_gain = sound_gain(channel.block_gain);
        channel.long_gain = sound_gain(channel.long_gain);
    }
    limit_kernel(block, measure(block, key), x, out);
}

// Energies of the key without its window: the head of the block is joined with the blocks before, the tail is
// estimated.
PowerSubLimiter::Table PowerSubLimiter::measure(const ChainBlockRecord& block, const Sample* key) {
    const WindowMasks& masks = *block.window_masks;
    const float* const synthesis = masks.shape_over_window;
    const int overlap = block.overlap_count, hop = block.hop;
    Sample* const history = overlap_history_.data();
    Table energies{};
    for (int i = 0; i < block.block_total; ++i) {
        Sample level;
        if (block.overlap_flag) {
            history[i] = synthesis[i] * key[i] + (i < overlap ? history[i + hop] : 0);
            if (i < overlap) level = masks.overlap_gain_soft[i] * history[i];
        } else if (i < overlap) {
            level = synthesis[i] * key[i] + synthesis[i + hop] * history[i + hop];
        } else {
            history[i] = key[i];
            level = masks.inv_window_soft[i] * key[i];
        }
        energies[i / kSubBlock] += mpx_power_of(level);
    }
    return energies;
}

void PowerSubLimiter::limit_kernel(const ChainBlockRecord& block, const Table& energies, const Sample* x, Sample* out) {
    const Pass pass = analyse(block, energies);
    const float highest_output = mpx_power ? 0.5f : 1.0f;
    for (int c = 0; c < 2; ++c) {
        Channel& channel = channels_[c];
        const float before = channel.long_gain, target = target_gain(pass, c);
        check_transient(channel, pass.level);
        float sharpness = 0;
        if (channel.block_gain > target) {
            sharpness = reduce(channel, pass, target);
        } else {
            recover(channel, pass, target);
        }
        follow(channel, pass.hop);
        if (!out) continue;

        Table steps{};
        float short_term = look_ahead(pass, c, std::max(before, channel.block_gain), steps);

        // A rise counts at once. A fall goes with the signal's profile, in longer blocks one sub-block ahead of it.
        const float fall = std::min(0.0f, channel.long_gain - before);
        const auto fall_in = [&](int k) {
            return k < pass.sub_blocks ? std::lerp(pass.amplitude_profile[k], pass.rise_profile[k], sharpness) * fall
                                       : 0;
        };
        const int lead = pass.sub_blocks > 2 ? 1 : 0;
        float long_term = std::max(before, channel.long_gain) + fall_in(0) * static_cast<float>(lead * pass.sub_length);

        const float* const from = reinterpret_cast<const float*>(x) + c;
        float* const to = reinterpret_cast<float*>(out) + c;
        for (int k = 0, i = 0; k < pass.sub_blocks; ++k) {
            const float long_step = fall_in(k + lead);
            for (const int end = i + pass.sub_length; i < end; ++i) {
                short_term += steps[k];
                long_term += long_step;
                const float stored = std::min({1.0f, short_term, long_term});
                to[2 * i] = from[2 * i] * std::min(highest_output, stored / pass.scale);
            }
        }
    }
    std::shift_right(level_history_.begin(), level_history_.end(), 1);
    level_history_.front() = pass.level;
}

PowerSubLimiter::Pass PowerSubLimiter::analyse(const ChainBlockRecord& block, const Table& energies) {
    const auto samples = static_cast<float>(block.block_total);
    const float pace = 2 * static_cast<float>(block.hop) / samples * kCoefficientRate / sample_rate;
    Pass pass{};
    pass.samples = block.block_total;
    pass.hop = block.hop;
    pass.sub_length = std::min(pass.samples, kSubBlock);
    pass.sub_blocks = pass.samples / pass.sub_length;
    pass.scale = gain_scale ? 0.01f : 1.0f;
    pass.recovery = recovery_coef * pace;
    pass.reduction = reduction_coef * pace;

    std::transform(energies.begin(), energies.end(), pass.amplitude.begin(), [](float e) { return std::sqrt(e); });
    const float sum = std::accumulate(pass.amplitude.begin(), pass.amplitude.end(), 1.0f);
    const float largest = std::max(1.0f, *std::max_element(pass.amplitude.begin(), pass.amplitude.end()));
    const auto length = static_cast<float>(pass.sub_length);
    float peak = 0;
    for (int k = 0; k < pass.sub_blocks; ++k) {
        const float rise = std::max(0.0f, pass.amplitude[k] - peak);
        peak += rise;
        pass.rise_profile[k] = rise / (largest * length);
        pass.amplitude_profile[k] = pass.amplitude[k] / (sum * length);
    }

    pass.level = kLevelPerRms * std::sqrt(std::accumulate(energies.begin(), energies.end(), 1.0f) / samples);
    pass.ring_level = pass.level;
    if (pass.samples < kMaxSamples) {
        const int entries = std::min<int>(level_ring_.size(), kMaxSamples / pass.samples);
        pass.level *= std::pow(static_cast<float>(entries), 1.0f / 16);
        level_ring_[level_ring_pos_] = pass.level;
        level_ring_pos_ = (level_ring_pos_ + 1) & (entries - 1);
        const float* const ring = level_ring_.data();
        pass.ring_level = std::sqrt(std::inner_product(ring, ring + entries, ring, 0.0f) / static_cast<float>(entries));
    }
    return pass;
}

// The composite has one power, so both channels go by the same level.
float PowerSubLimiter::target_gain(const Pass& pass, int channel) const {
    const float level = std::max(pass.level, pass.level / ((ceiling_factor[channel] + 1) / 2));
    const float fitting = pass.scale * static_cast<float>(ceiling[channel]) / level;
    if (!soft_knee) return std::min(1.0f, fitting);
    const float half = std::min(1.0f, fitting / 2);
    return half * (2 - half);
}

// A reduction that was due to a short burst is taken back faster.
void PowerSubLimiter::check_transient(Channel& channel, float level) const {
    if (!channel.transient_check) return;
    channel.transient_check = false;
    const float haste = 16 * std::clamp(5.001e-6f / recovery_coef, 0.5f, 2.0f);
    const float newer = std::max({level, level_history_[0], level_history_[1]});
    const float older = std::max({level, level_history_[2], level_history_[3]});
    const float burst = std::max(0.0f, newer / older - 1.5f);
    channel.recovery_speed = std::max(channel.recovery_speed, std::min(2 + haste * burst, haste));
}

// Returns how sharp the fall is, from 0 to 1.
float PowerSubLimiter::reduce(Channel& channel, const Pass& pass, float target) const {
    const float before = channel.block_gain;
    const float per_block = static_cast<float>(pass.samples) * pass.reduction;
    const float share = std::min(0.975f, 0.048828125f * per_block * before / target);
    channel.block_gain = (1 - share) * before + share * target;
    channel.recovery_ramp = 0;
    channel.recovery_speed = 2;
    channel.transient_check = true;
    const float usual_fall = std::max(1.0f, std::min(1.5f, 1 + 0.03f * per_block) - 10 * pass.reduction);
    return std::min(1.0f, 15 * std::max(0.0f, before / channel.block_gain - usual_fall));
}

void PowerSubLimiter::recover(Channel& channel, const Pass& pass, float target) const {
    const double rate = pass.recovery * (recovery_reference != 0 ? std::min(1.0f, pass.level / recovery_reference) : 1);
    // In double precision: a step is often less than a float can tell from the gain.
    double gain = std::min(1.0f, channel.block_gain / pass.scale), ramp = channel.recovery_ramp;
    for (int i = 0; i < pass.samples / 2; ++i) {
        ramp = std::min(1.0, ramp + channel.recovery_speed * rate);
        gain += (1 - gain) * rate * ramp;
    }
    channel.recovery_ramp = static_cast<float>(ramp);
    channel.block_gain =
        std::min({pass.scale, target, std::max(pass.scale * static_cast<float>(gain), channel.block_gain)});
}

void PowerSubLimiter::follow(Channel& channel, int hop) const {
    channel.long_gain = channel.block_gain;
    if (!slow_follow) return;
    const float allowed_rise = std::pow(1.00035f, static_cast<float>(hop) / 2048);
    const float limit = std::min(channel.follow_limit * allowed_rise, channel.long_gain);
    channel.long_gain = std::min(channel.long_gain, 1.05f * limit);
    channel.follow_limit = std::max(0.0025f, limit);
}

// Returns the gain at the start of the block, and its steps for each sample.
float PowerSubLimiter::look_ahead(const Pass& pass, int channel, float highest, Table& steps) const {
    const int count = pass.sub_blocks;
    const auto length = static_cast<float>(pass.sub_length);
    const float allowed = pass.scale * static_cast<float>(ceiling[channel]) * ceiling_factor[channel];
    Table fitting{};  // the gain that brings each sub-block to that level
    for (int k = 0; k < count; ++k) {
        const float level = kLevelPerRms * pass.amplitude[k] / std::sqrt(length);
        fitting[k] = level > 0 ? allowed / level : std::numeric_limits<float>::infinity();
    }
    const float of_block = std::min(1.0f, allowed / pass.ring_level);
    const auto wanted = [&](float of_sub_block) {
        const bool is_long = pass.samples > kLongestBlockWithoutLookAhead;
        return std::min(highest, is_long ? std::max(of_block, of_sub_block) : of_block);
    };

    const float start = wanted(fitting[0]);
    float gain = start;
    for (int k = 0; k < count; ++k) {
        float to_come = 1;
        for (int later = k + 2; later < count; ++later) to_come = std::min(to_come, fitting[later]);
        float next = wanted(std::min(fitting[k], fitting[std::min(k + 1, count - 1)]));
        next = std::min(next, std::max(to_come, (1 + 0.0005f * length) * gain));
        if (pass.samples == 1024) next = (next + std::min(of_block, highest)) / 2;
        steps[k] = (next - gain) / length;
        gain = next;
    }
    return start;
}
