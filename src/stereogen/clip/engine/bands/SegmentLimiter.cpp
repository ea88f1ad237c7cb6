#include "stereogen/clip/engine/bands/SegmentLimiter.h"

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr float kNoLimit = 65536;
constexpr float kAmplitudeStep = 128;
constexpr int kEdgeSegments = 20;  // a valley this near to an end of the block is continued to it

}  // namespace

void SegmentLimiter::clear() {
    highs_ceiling_.fill(kNoLimit);
}

void SegmentLimiter::analyse_segments(const float* reference, const float* candidate, float* target) {
    measure_levels(reference, candidate);
    measure_ratios();
    raise_shallow_ratios();
    join_valleys();
    for (int segment = 0; segment < segments(); ++segment) highs_ceiling_[segment] = clip_amplitude(candidate, segment);

    clamp_stretches(target, 0);
    const int last = segments() - 1;
    clamp_range(target, kHop / 2 + last * kHop, context_.format.size(), highs_ceiling_[last], highs_ceiling_[last]);
}

void SegmentLimiter::limit_highs(float* block, float full_hz) {
    const BlockFormat& format = context_.format;
    format.forward(block, work_);
    band_fade(format, work_, work_, BandEdges::above(5000, full_hz));
    vec::subtract(block, work_, block, format.size());
    clamp_stretches(work_, 1);
    vec::add(block, work_, block, format.size());
}

void SegmentLimiter::measure_levels(const float* reference, const float* candidate) {
    const int size = context_.format.size();
    float* const squares = work_;
    const auto measure = [&](BySegment& levels, auto sample) {
        for (int i = 0; i < size; ++i) squares[i] = sample(i) * sample(i);
        for (int segment = 0; segment < segments(); ++segment) {
            levels[segment] = std::sqrt(0.001f + vec::sum(squares + segment * kHop, 2 * kHop));
        }
    };
    const float* const unwindow = context_.bass_weight;
    measure(windowed_reference_, [=](int i) { return reference[i]; });
    measure(segment_reference_, [=](int i) { return reference[i] * unwindow[i]; });
    measure(segment_level_, [=](int i) { return candidate[i] * unwindow[i]; });
}

void SegmentLimiter::measure_ratios() {
    const float loud = 0.5f * vec::largest(windowed_reference_.data(), segments());
    const auto ratio = [&](int segment) { return segment_level_[segment] / segment_reference_[segment]; };
    segment_ratio_.fill(1);
    least_ratio_ = 2;
    least_level_ = 1e14f;
    for (int k = 2; k < segments() - 2; ++k) {
        segment_ratio_[k] = vec::greater(std::max({ratio(k - 1), ratio(k), ratio(k + 1)}), 0);
        if (!(segment_reference_[k] > loud)) continue;
        least_ratio_ = std::min(least_ratio_, segment_ratio_[k]);
        least_level_ =
            std::min(least_level_, std::max({segment_level_[k - 1], segment_level_[k], segment_level_[k + 1]}));
    }
}

// Dips count down to three times the depth that a fifth of the segments reach.
float SegmentLimiter::roughness_floor() const {
    constexpr float kSteps = 1024;
    BySegment sorted = segment_ratio_;
    const auto fifth = sorted.begin() + segments() / 5;
    std::nth_element(sorted.begin(), fifth, sorted.begin() + segments());
    return 1 - 3 * (1 - vec::bounded(std::floor(*fifth * kSteps + 0.5f), 1, kSteps) / kSteps);
}

// Treble that is uneven by itself hides more modulation.
void SegmentLimiter::raise_shallow_ratios() {
    constexpr int kReach = 16;
    const float floor = roughness_floor();
    const float* const levels = segment_reference_.data();
    for (int k = 0; k < segments(); ++k) {
        if (segment_ratio_[k] < 1) {
            float unevenness = 0;
            for (int other = std::max(1, k - kReach); other <= std::min(segments() - 1, k + kReach); ++other) {
                unevenness +=
                    std::abs(levels[other] - levels[k]) * (1 - 0.05f * static_cast<float>(std::abs(other - k)));
            }
            const float tolerated = std::max(1.05f, 1.0125f + 0.0125f * unevenness / levels[k]);
            segment_ratio_[k] = std::max({segment_ratio_[k], tolerated * least_ratio_, floor});
        }
        segment_ratio_[k] = std::min(1.0f, segment_ratio_[k]);
    }
}

// The lowest ratio beside a peak, before the ratios have risen again by a fifth of the way back.
SegmentLimiter::Valley SegmentLimiter::find_valley(int peak, int direction) const {
    Valley valley{-1, segment_ratio_[peak]};
    for (int k = peak + 2 * direction; k > 0 && k < segments(); k += direction) {
        if (segment_ratio_[k] < valley.ratio) {
            valley = {k, segment_ratio_[k]};
        } else if (segment_ratio_[k] > vec::mix(valley.ratio, segment_ratio_[peak], 0.2f)) {
            break;
        }
    }
    return valley;
}

void SegmentLimiter::join_valleys() {
    const int first = 2, last = segments() - 3;
    const BySegment& ratio = segment_ratio_;
    segment_gain_.fill(1);
    int first_valley = -1, last_valley = -1;
    for (int k = first; k <= last; ++k) {
        const bool rose = k == first || ratio[k] >= ratio[k - 1];
        const bool falls = k == last || ratio[k] > ratio[k + 1] || (k == first && ratio[k] == ratio[k + 1]);
        if (!rose || !falls) continue;
        const Valley left = find_valley(k, -1), right = find_valley(k, 1);
        const int width = right.segment - left.segment;
        if (k == first && width < kEdgeSegments) first_valley = right.segment;
        if (k == last && width < kEdgeSegments) last_valley = left.segment;
        if (left.segment < 0) continue;
        for (int step = 1; step < width; ++step) {
            float& gain = segment_gain_[left.segment + step];
            gain = std::min(gain, vec::mix(left.ratio, right.ratio, static_cast<float>(step) / width));
        }
    }
    extend_to_edge(first_valley, -1);
    extend_to_edge(last_valley, 1);
}

// Beyond the outermost valley the gain rises as steeply as the line that ends there.
void SegmentLimiter::extend_to_edge(int valley, int direction) {
    const int inner = valley - 2 * direction;
    if (valley < 0 || inner < 0 || inner >= segments()) return;
    float gain = segment_gain_[valley - direction];
    if (gain >= 1 || segment_gain_[inner] >= 1) return;
    const float slope = std::abs(gain - segment_gain_[inner]);
    for (int k = valley + direction; k >= 0 && k < segments(); k += direction) {
        gain += slope;
        segment_gain_[k] = std::min(segment_gain_[k], gain);
    }
}

// The highest amplitude at which the clipped candidate has no more than the energy allowed to the segment.
float SegmentLimiter::clip_amplitude(const float* candidate, int segment) const {
    const float boost = vec::unit(context_.settings.segment_boost);  // idle: 0
    const float gain = std::min(1.0f, segment_gain_[segment] * (1 + boost));
    const float allowed = std::max(gain * segment_reference_[segment], least_level_);
    if (!(allowed <= 0.95f * segment_reference_[segment])) return kNoLimit;

    constexpr int kMaxSteps = kNoLimit / kAmplitudeStep;
    std::array<int, 2 * kHop> steps;
    for (int k = 0, i = segment * kHop; k < 2 * kHop; ++k, ++i) {
        const float amplitude = std::abs(candidate[i] * context_.bass_weight[i]);
        steps[k] = static_cast<int>(vec::bounded(amplitude / kAmplitudeStep + 0.75f, 0, kMaxSteps));
    }
    const float allowed_energy = allowed * allowed / (kAmplitudeStep * kAmplitudeStep);
    int passing = 0;
    for (int stride = kMaxSteps; stride > 0; stride /= 2) {
        const int tried = std::min(kMaxSteps, passing + stride);
        int energy = 0;
        for (const int step : steps) energy += std::min(step, tried) * std::min(step, tried);
        if (static_cast<float>(energy) <= allowed_energy) passing = tried;
    }
    return kAmplitudeStep * static_cast<float>(passing);
}

// Stretch k leads from the amplitude of segment k to that of the next.
void SegmentLimiter::clamp_stretches(float* signal, int first_stretch) const {
    clamp_range(signal, 0, kHop / 2, highs_ceiling_[0], highs_ceiling_[0]);
    for (int k = first_stretch; k < segments() - 1; ++k) {
        const int begin = kHop / 2 + k * kHop;
        clamp_range(signal, begin, begin + kHop, highs_ceiling_[k], highs_ceiling_[k + 1]);
    }
}

void SegmentLimiter::clamp_range(float* signal, int begin, int end, float from_amplitude, float to_amplitude) const {
    const float* const ceiling = context_.ceiling;
    const float slope = (to_amplitude - from_amplitude) / kHop;
    for (int i = begin; i < end; ++i) {
        const float limit = (from_amplitude + slope * static_cast<float>(i - begin)) * ceiling[i];
        signal[i] = vec::bounded(signal[i], -limit, limit);
    }
}
