#include "stereogen/clip/engine/masks/Maskers.h"

#include "stereogen/clip/engine/base/VectorMath.h"

void Maskers::find(const float* spectrum, float treble) {
    const BlockFormat& format = context_.format;
    const int bins = format.bins();
    float* const levels = extra_mask_;
    vec::magnitudes(spectrum, levels, bins);
    const bool plain = context_.settings.plain_magnitudes;  // idle
    for (int k = 0; k < bins; ++k) levels[k] = levels[k] * (plain ? 1 : analyser_.weight(k, treble)) + vec::kTiny;

    // A masker reaches the decaying envelope of the peaks on both sides.
    const float decay = std::max(0.0f, 1 - 0.01f * context_.settings.peak_decay * format.bin_hz());
    float envelope = 0;
    for (int k = 0; k < bins; ++k) {
        masker_flags_[k] = levels[k] >= envelope;
        envelope = vec::greater(envelope, levels[k]) * decay;
    }
    for (int k = bins - 1; k >= 0; --k) {
        masker_flags_[k] &= levels[k] >= envelope;
        envelope = vec::greater(envelope, levels[k]) * decay;
    }
    found_ = true;
}

void Maskers::set_reach(int reach) {
    if (reach == reach_) return;
    reach_ = reach;
    for (int distance = 0; distance <= reach; ++distance) {
        const float nearness = 1.25f * static_cast<float>(reach + 1 - distance) / static_cast<float>(reach);
        reach_window_[distance] = std::sin(1.57f * std::min(1.0f, nearness));
    }
}

Maskers::Loss Maskers::loss_around(int centre, float band_weight) const {
    Loss loss;
    float strongest = 0;
    for (int k = centre - reach_; k <= centre + reach_; ++k) {
        if (!masker_flags_[k]) continue;
        const float weight = band_weight * reach_window_[std::abs(k - centre)];
        const float before = extra_mask_[k] * weight, after = clipped_[k] * weight;
        loss.magnitude = std::max(loss.magnitude, before - after);
        if (before <= strongest) continue;
        strongest = before;
        loss.kept = after / before;
    }
    return loss;
}

void Maskers::limit_neighbours(float* spectrum) {
    const BlockFormat& format = context_.format;
    const int reach = std::min({kMaxReach, static_cast<int>(context_.settings.mask_reach), format.nearest_bin(200)});
    if (!found_ || reach < 1) return;
    set_reach(reach);

    // The loss is looked up once for a chunk of bins and interpolated between.
    const int chunk = std::max(1, reach / 2);
    const int highest = format.half() - reach - chunk;
    const int rise_from = std::max(reach, format.bin(150)), rise_to = std::max(reach, format.bin(350));
    const int fall_from = std::min(highest, format.bin(3500)), fall_to = std::min(highest, format.bin(4500));
    const auto band_weight = [&](int k) {
        if (k > fall_from) return static_cast<float>(fall_to - chunk - k + 1) / static_cast<float>(fall_to - fall_from);
        return k < rise_to ? static_cast<float>(k + chunk - rise_from) / static_cast<float>(rise_to - rise_from) : 1;
    };
    vec::magnitudes(spectrum, clipped_, fall_to + chunk + reach);

    Loss from;
    for (int begin = rise_from; begin < fall_to; begin += chunk) {
        const Loss to = loss_around(begin + chunk - 1, band_weight(begin));
        const bool any_loss = from.kept < 1 || to.kept < 1;
        for (int k = begin; any_loss && k < std::min(begin + chunk, fall_to); ++k) {
            const float along = static_cast<float>(k - begin + 1) / static_cast<float>(chunk);
            const float kept = vec::mix(from.kept, to.kept, along);
            const float before = extra_mask_[k], now = clipped_[k] + vec::kTiny;
            if (kept >= 1 || now <= 1.01f * kept * before) continue;
            const float owed = std::min(before * (1 - kept), vec::mix(from.magnitude, to.magnitude, along));
            vec::scale_bin(spectrum, k, std::min(1.0f, (before - owed) / now));
        }
        from = to;
    }
}
