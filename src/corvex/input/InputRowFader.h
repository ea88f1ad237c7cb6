#pragma once

#include <array>
#include <cstdint>

#include "corvex/input/InputSources.h"
#include "glisseo/mixing/SeamlessMixer.h"

inline constexpr int32_t kInputFadeStep = 4096;  // a cross-fade of 85 ms

// How much of the input's left and right goes into the left, then into the right.
using ChannelMix = std::array<float, 4>;
inline constexpr ChannelMix kStraightMix{1, 0, 0, 1};

// Whether listeners would hear something: the swing of either channel behind this mix reaches the threshold as a peak.
// Direct current is silence: a digital receiver that has lost its signal may hold the last sample.
bool HasSound(const int32_t* const* pair, const ChannelMix& mix, int frames, int32_t threshold);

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
