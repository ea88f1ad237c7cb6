#pragma once

#include <atomic>
#include <cstdint>

#include "corvex/input/InputSources.h"
#include "glisseo/mixing/SeamlessMixer.h"

inline constexpr int32_t kInputFadeStep = 4096;  // a cross-fade of 85 ms

// Whether the swing of either channel reaches the threshold as a peak. Direct current is silence: a digital receiver
// that has lost its signal may hold the last sample.
bool HasSound(const int32_t* const* pair, int frames, int32_t threshold);

// Follows the choice of a row with a cross-fade, and counts for how long that row has been silent. For the audio
// thread, but for GetSilentFrames.
class CInputRowFader {
public:
    static constexpr int32_t kSilentForEver = 0x40000000;

    // How long a newly chosen row counts as silent until it is heard.
    explicit CInputRowFader(int32_t firstSilentFrames);

    void Watch(const InputRows& rows, InputRow chosen, int32_t threshold, int frames);
    void Play(const InputRows& rows, int32_t* const* out, int frames);  // after Watch
    void SkipFade();                                                    // while nobody hears it

    bool Uses(InputRow row) const { return row == base_ || row == incoming_; }
    int32_t GetSilentFrames() const { return silentFrames_; }

private:
    const int32_t firstSilentFrames_;
    std::atomic<int32_t> silentFrames_;
    InputRow chosen_ = kInputOff, base_ = kInputOff, incoming_ = kInputOff;
    CSeamlessMixer fader_;
};
