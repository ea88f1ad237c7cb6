#pragma once

#include <array>

#include "stereogen/clip/engine/base/ClipContext.h"

// How much of full scale the rest of the programme leaves to the bass. Loud mids and treble would be modulated by a
// bass that reaches the ceiling, so they lower its share.
class BassRoom {
public:
    static constexpr int kSegmentSamples = 512;

    explicit BassRoom(const ClipContext& context) : context_(context) {}

    void measure(const float* spectrum);  // of the block; once a block

    // Shares of full scale.
    float plain_factor() const { return plain_factor_; }  // from the level of the mids alone
    float lowest() const { return lowest_; }              // for the loudest segment of the block
    float highest() const { return highest_; }            // for a segment without mids

    int segments() const { return std::max(1, context_.format.size() / kSegmentSamples); }
    float allowance(int segment) const { return segment_allowance_[segment]; }  // 0 for lowest, 1 for highest

private:
    using BySegment = std::array<float, BlockFormat::kMaxSize / kSegmentSamples>;

    float measure_mids(const float* spectrum);  // returns their RMS relative to the ceiling, in sample units
    float add_to_segments();
    void share_among_segments(float load);
    void yield_to_lopsided_bass(const float* spectrum, float mid_level);

    const ClipContext& context_;
    float plain_factor_ = 1, lowest_ = 1, highest_ = 1;
    BySegment segment_energy_{}, unwindowed_energy_{}, segment_allowance_{};
    BlockArray band_;
};
