#pragma once

#include <array>

#include "stereogen/clip/engine/base/ClipContext.h"

// Keeps the bass from modulating the treble. Where the bass fills the ceiling, the treble is clipped away, and it comes
// back between the crests. This finds those dips segment by segment and clips the treble between them down to the line
// that joins them, so that it is steady instead of chopped.
class SegmentLimiter {
public:
    explicit SegmentLimiter(const ClipContext& context) : context_(context) { clear(); }

    void clear();  // no limit anywhere

    // Reference and candidate are the treble that survives clipping without and with the bass. Finds the limits and
    // applies them to the target, which may be the candidate.
    void analyse_segments(const float* reference, const float* candidate, float* target);

    // Applies the limits once more to the treble of a block, which rises from 5 kHz to full_hz. The second stretch of
    // the block and its last few samples are left to the passes.
    void limit_highs(float* block, float full_hz);

private:
    static constexpr int kHop = 25;  // samples; a segment is twice as long
    using BySegment = std::array<float, BlockFormat::kMaxSize / kHop>;

    struct Valley {
        int segment;  // -1 for none
        float ratio;
    };

    int segments() const { return context_.format.size() / kHop - 1; }

    void measure_levels(const float* reference, const float* candidate);
    void measure_ratios();
    float roughness_floor() const;
    void raise_shallow_ratios();
    Valley find_valley(int peak, int direction) const;
    void join_valleys();
    void extend_to_edge(int valley, int direction);
    float clip_amplitude(const float* candidate, int segment) const;
    void clamp_stretches(float* signal, int first_stretch) const;
    void clamp_range(float* signal, int begin, int end, float from_amplitude, float to_amplitude) const;

    const ClipContext& context_;
    BySegment windowed_reference_{}, segment_reference_{}, segment_level_{};  // roots of energies
    BySegment segment_ratio_{}, segment_gain_{};
    BySegment highs_ceiling_{};                // clip amplitudes in sample units
    float least_ratio_ = 0, least_level_ = 0;  // among the loud segments
    BlockArray work_;
};
