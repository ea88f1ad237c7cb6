#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// How mids and highs share the clipper, decided before it: the operator may have the mids driven harder, or the highs
// give way while the programme is over the ceiling. As the clipper sees only the result, this works beside all its
// other settings and costs no peak. With the default settings the programme stays as it is.
class InputTone {
public:
    // Two channels in place. The ceiling is that of 100 %, by sample; mid_weights go by bin, from 0 to 1.
    void shape(const GeneratorClipSettings& settings, const BlockFormat& format, const float* ceiling,
               const float* mid_weights, const ChannelPair& channels);

private:
    BlockArray spectrum_;
};
