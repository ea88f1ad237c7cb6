#pragma once

#include <array>

#include "stereogen/clip/engine/base/BlockFormat.h"
#include "stereogen/clip/engine/masks/ReferenceLimiter.h"
#include "stereogen/idle/clip/HalfSeams.h"

struct WindowMasks;

// Idle. Where the composite isn't clipped as a whole, this keeps its RF spectrum narrow by a rule of thumb: the louder
// the sum of left and right, the less difference is allowed beside it.
class StereoDifferenceLimiter {
public:
    struct Setup {
        BlockFormat format;
        const WindowMasks& windows;
        int frame_order;  // of the clean-up
        float gain;       // between here and the composite
    };

    // In place. Channels that keep the rule stay as they are.
    void process(const Setup& setup, const ChannelPair& channels);

private:
    float limit_round(const Setup& setup, int round);

    std::array<OversampledArray, 2> work_;
    std::array<ReferenceLimiter, 2> cleaners_;
};
