#pragma once

#include <cstdint>

#include "corvex/input/InputSources.h"
#include "glisseo/mixing/SeamlessMixer.h"

inline constexpr int32_t kInputFadeStep = 4096;  // a cross-fade of 85 ms

// Whether the swing of either channel reaches the threshold as a peak. Direct current is silence: a digital receiver
// that has lost its signal may hold the last sample.
bool HasSound(const int32_t* const* pair, int frames, int32_t threshold);

// Follows the choice of a row with a cross-fade. For the audio thread.
class CInputRowFader {
public:
    void Play(const InputRows& rows, InputRow chosen, int32_t* const* out, int frames);
    bool Uses(InputRow row) const { return row == base_ || row == incoming_; }

private:
    bool isFirstBlock_ = true;
    InputRow base_ = kInputOff, incoming_ = kInputOff;
    CSeamlessMixer fader_;
};
