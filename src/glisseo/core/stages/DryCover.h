#pragma once

#include <cstdint>

#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/SeamlessMixer.h"

// Hides a change that would tear the processed signal. It fades over to the dry signal, which it brings to the level
// that the output had, stays there while the stages restart, and fades back: no click and no gap.
class CDryCover {
public:
    CDryCover(int channels, int maximumBlock);

    void Raise();
    bool IsUp() const { return fader_.GetGain() == CSeamlessMixer::kUnity; }
    void LowerAfter(int samples);  // a longer wait that is still running holds
    void Reset();

    // Every block. The dry signal is kept below the ceiling.
    void Process(int32_t* const* out, const int32_t* const* dry, int channels, int count, int32_t ceiling);

private:
    CSeamlessMixer fader_;
    CChannelRows cover_;
    bool wanted_ = false;
    int holdLeft_ = 0;  // samples
    // Recent peaks, followed while the cover is down.
    float outputLevel_ = 0, dryLevel_ = 0;
};
