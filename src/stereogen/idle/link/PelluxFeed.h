#pragma once

#include <array>
#include <optional>

#include "stereogen/base/buffers/AlignedFloats.h"

class PelluxLink;
struct ChainBlockRecord;

// Joins the overlapping frames of the composite's parts, and feeds what is finished to the link. It must see all blocks
// in order.
class PelluxFeed {
public:
    // A block at the composite's rate, as the stereo encoder has it.
    struct Frame {
        const ChainBlockRecord& record;
        const float *left, *right, *quadrature;  // windowed
        const float* rds;
        float end_phase;    // of the pilot at the sample behind the frame, in cycles
        float pilot_level;  // 1 is 100 %
    };

    PelluxFeed(PelluxLink& link, int longest_frame);

    void Feed(const Frame& frame);

private:
    void send(const Frame& frame);

    PelluxLink& link_;
    std::array<AlignedFloats, 3> joined_;  // left, right, quadrature
    std::optional<double> next_phase_;     // where the last block ended, if it was sent
};
