#pragma once

#include <cstdint>

#include "glisseo/dynamics/Agc.h"

// Keeps a gain rider from turning up pauses and fade-outs: below one threshold its gain recovers slowly, below a second
// one not at all. The gate opens at once and closes only after a hold time.
class CLevelGate {
public:
    void SetThresholds(int slowDbfs, int freezeDbfs, bool samples24);
    void Reset() { openHold_ = slowHold_ = 0; }

    // Once a block, with the block's peak. The hold length is in samples.
    CAgc::GateMode Update(int32_t peak, int count, int holdLength);

private:
    int32_t slowThreshold_ = 0;
    int32_t freezeThreshold_ = 0;
    int openHold_ = 0;  // samples left
    int slowHold_ = 0;
};
