#pragma once

#include <array>

#include "stereogen/clip/engine/base/BlockFormat.h"

class StereoEncoder;

// Idle. Lets two threads run a composite pass on half a block each. Transforms are circular, so before the pass the
// block's head and tail are replaced by what makes each half continue into its real surroundings. Afterwards the two
// results are cross-faded around the middle, and head and tail come back.
class HalfSeams {
public:
    // with_quadrature: the encoder's quadrature component gets the same treatment.
    void blend_half_edges(const ChannelPair& channels, int order, StereoEncoder& encoder, bool with_quadrature);

    // Head and tail missed the pass, so they are brought under level * limits here.
    void repair_seam(const ChannelPair& channels, const float* limits, float level);

private:
    static constexpr int kLongestEdge = 64;

    // Both counted from the block's end inwards.
    struct Edges {
        std::array<float, kLongestEdge> head, tail;
    };

    void save_and_blend(float* signal, int size, Edges& saved) const;
    void cross_fade_middle(float* signal, int size) const;
    void restore(const ChannelPair& channels, int position, float left, float right, float limit) const;

    StereoEncoder* encoder_ = nullptr;
    int order_ = 0;
    bool with_quadrature_ = false;
    int edge_length_ = 0;
    int seam_reach_ = 0;  // to each side of the middle
    Edges left_{}, right_{}, quadrature_{};
};
