#pragma once

#include <cstdint>

// Rounds off the ends of the composite where the generator came too late for a part of it. Cut hard, the composite
// would ring in every filter behind, up to a tenth above its limit. For the audio thread.
class CGapEdges {
public:
    static constexpr int kEdgeSamples = 32;  // a sixth of a millisecond

    void Soften(int32_t* composite, int samples);

private:
    int32_t last_ = 0;  // sample of the block before
    bool isInGap_ = false;
};
