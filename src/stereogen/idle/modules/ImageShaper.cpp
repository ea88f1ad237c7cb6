#include "stereogen/modules/image/ImageShaper.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

using Bin = std::complex<float>;

// Never 0, so that it can be divided by.
float magnitude(Bin bin) {
    return std::sqrt(std::norm(bin) + 1e-23f);
}

void set_magnitude(Bin& bin, float wanted) {
    bin *= wanted / magnitude(bin);
}

bool is_near_one(float factor) {
    return factor > 0.991f && factor < 1.009f;
}

struct Pair {
    Bin &left, &right;

    Bin mid() const { return (left + right) * 0.5f; }
    float mean_level() const { return (magnitude(left) + magnitude(right)) / 2; }
    float level_difference() const { return std::abs(magnitude(left) - magnitude(right)); }

    // The phase that both are pulled to: that of their sum or, where they nearly cancel, that of the left channel.
    Bin reference() const {
        const Bin own = 0.9950042f * left;
        const float share = 2 * std::max(0.0f, magnitude(own) / (magnitude(own) + magnitude(mid())) - 0.5f);
        return share * own + (1 - share) * mid();
    }
};

// 0 up to one bin, 1 above another.
struct Ramp {
    int from = 6, to = 12;

    float at(int k) const {
        return k > to ? 1 : static_cast<float>(std::max(0, k - from)) / (static_cast<float>(to - from) + 0.5f);
    }
};

Ramp bass_ramp(const MultipathSettings& settings, float bin_hz) {
    const auto bin = [bin_hz](float hz) { return static_cast<int>(hz / bin_hz); };
    if (settings.mono_low) return {bin(settings.mono_frequency), bin(2 * settings.mono_frequency)};
    if (settings.phase_ramp_low) return {std::max(6, bin(200)), std::max(12, bin(400))};
    return {};
}

// How much of the pair may be incoherent at this bin.
float allowed_incoherence(const MultipathSettings& settings, float bin_hz, int k) {
    const auto from = static_cast<int>(settings.table_start / bin_hz),
               to = static_cast<int>(settings.table_end / bin_hz);
    if (from <= 0 && to <= 0) return settings.coherence_floor;
    const float progress = static_cast<float>(k - from) / static_cast<float>(std::max(1, to - from));
    return std::lerp(1.0f, settings.coherence_floor, std::clamp(progress, 0.0f, 1.0f));
}

// The weight of the pair's own phases against the reference.
float own_phase_weight(const MultipathSettings& settings, const Pair& pair, float ramp, float allowed) {
    if (settings.coherence_floor <= 0.001f) return 0;
    float weight = settings.phase_blend;
    if (settings.phase_ramp_low || settings.mono_low) {
        weight *= ramp;
    } else if (weight > 1) {
        weight = std::lerp(1.0f, weight, ramp);
    }
    const float coherence = magnitude(pair.mid()) / pair.mean_level(), incoherence = 1 - coherence * coherence;
    return allowed < incoherence ? weight * allowed / incoherence : weight;
}

void blend_phases(const Pair& pair, Bin reference, float own_weight) {
    const Bin direction = reference / magnitude(reference);
    for (Bin* const bin : {&pair.left, &pair.right}) {
        const float level = magnitude(*bin);
        *bin = own_weight * *bin + (1 - own_weight) * level * direction;
        set_magnitude(*bin, level);
    }
}

void blend_to_mono(const Pair& pair, Bin mid, float own_weight) {
    for (Bin* const bin : {&pair.left, &pair.right}) *bin = mid + own_weight * (*bin - mid);
}

void spread_levels(const Pair& pair, float spread) {
    const float mean = pair.mean_level(), imbalance = pair.level_difference() / (2 * mean);
    float wanted = std::min(1.0f, spread * imbalance);
    if (spread > 1) wanted *= 2 - wanted - (1 - imbalance) / spread;
    if (magnitude(pair.left) < magnitude(pair.right)) wanted = -wanted;
    set_magnitude(pair.left, mean * (1 + wanted));
    set_magnitude(pair.right, mean * (1 - wanted));
}

void equalise_levels(const Pair& pair) {
    const float larger = std::max(magnitude(pair.left), magnitude(pair.right));
    for (Bin* const bin : {&pair.left, &pair.right}) set_magnitude(*bin, larger);
}

// Widening takes away what the levels have in common, narrowing what one has more than the other.
void change_width(const Pair& pair, float width) {
    const float common = std::min(magnitude(pair.left), magnitude(pair.right));
    for (Bin* const bin : {&pair.left, &pair.right}) {
        const float level = magnitude(*bin);
        set_magnitude(*bin, width > 0 ? level - common * width : common + (level - common) * (1 + width));
    }
}

struct WeightedMean {
    float sum = 0, weights = 0;

    void add(float weighted_value, float weight) {
        sum += weighted_value;
        weights += weight;
    }
    float get() const { return weights > 0 ? sum / weights : 0; }
};

}  // namespace

ImageMeasures shape_image(const MultipathSettings& settings, float bin_hz, std::span<Bin> left, std::span<Bin> right) {
    const bool on = settings.features_on;
    const bool blend = on && (!is_near_one(settings.phase_blend) || settings.coherence_floor < 0.999f ||
                              settings.blend_limit < 0.999f || settings.phase_ramp_low || settings.mono_low);
    const bool spread = on && !is_near_one(settings.level_spread);
    const bool rotate = on && std::abs(settings.rotation) >= 0.01f;
    const bool widen = on && std::abs(settings.width) >= 0.01f;
    const Ramp ramp = bass_ramp(settings, bin_hz);
    const Bin rotation = std::polar(1.0f, -std::numbers::pi_v<float> * settings.rotation);

    WeightedMean decorrelation, mid_loss, difference_in, difference_out;
    for (int k = 0; k < std::ssize(left); ++k) {
        const Pair pair{left[k], right[k]};
        const Bin reference = pair.reference(), mid = pair.mid();
        const float level = pair.mean_level();
        decorrelation.add(level - magnitude(reference), level);
        if (blend) {
            const float allowed = allowed_incoherence(settings, bin_hz, k);
            blend_phases(pair, reference, own_phase_weight(settings, pair, ramp.at(k), allowed));
        }
        difference_in.add(pair.level_difference(), 2 * level);
        if (settings.mono_low && k <= ramp.to) blend_to_mono(pair, mid, ramp.at(k));
        if (spread) spread_levels(pair, settings.level_spread);
        if (settings.equalize) equalise_levels(pair);
        difference_out.add(pair.level_difference(), 2 * level);
        if (rotate) pair.right *= rotation;
        mid_loss.add(pair.mean_level() - magnitude(pair.mid()), pair.mean_level());
        if (widen) change_width(pair, settings.width);
    }
    return {decorrelation.get(), mid_loss.get(), difference_in.get(), difference_out.get()};
}
