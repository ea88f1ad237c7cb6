#pragma once

#include <array>
#include <cstdint>

// Lets the sound of a network sender end without a click, however it breaks off: the sender hangs up or pauses, its
// line is congested, or its packets stay away. That shows only afterwards, as digital silence, so the sound passes
// through here 5 ms late. For the audio thread.
class CSoftEnd {
public:
    static constexpr int kDelayFrames = 256;

    void Process(int32_t* const* pair, int frames);
    bool HoldsSound() const { return silentFrames_ < kDelayFrames; }  // that is still to come out

private:
    // Neither music nor noise is as quiet as this for so long.
    static constexpr int32_t kSilentLevel = 16;  // of 2^23; a gain stage adds that much dither
    static constexpr int kSilentFrames = 32;
    static constexpr int kFadeFrames = kDelayFrames - kSilentFrames;

    std::array<std::array<int32_t, 2>, kDelayFrames> delay_{};
    int place_ = 0;                    // of the oldest frame
    int silentFrames_ = kDelayFrames;  // since the last sound that came in
    int gain_ = 0;                     // kFadeFrames is unity
};
