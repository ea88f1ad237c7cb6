#pragma once

#include <atomic>
#include <cstdint>

#include "corvex/BlockLimits.h"
#include "corvex/input/InputSources.h"
#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/SeamlessMixer.h"

// Lets a network sender or a stream onto the air from its first sound on. One that has then been silent for as long as
// the operator allows gives way to what lies below it, as if it had ended, until its sound is back and lasts.
class COverlayGate {
public:
    struct Limits {
        int32_t threshold;      // the peak from which a block counts as sound
        int32_t silenceFrames;  // 0: it never gives way
        int32_t returnFrames;
        int32_t pauseFrames;  // a longer one makes the return begin anew
    };

    // The audio thread. One that is held back plays on unheard, and can go on the air at once.
    void HoldBack(bool on) { isHeldBack_ = on; }
    // The audio thread, every block. True while the overlay is on the air.
    bool Play(CInputOverlay& overlay, const Limits& limits, int32_t* const* programme, int frames);

    // --- Any thread ---
    bool IsFit() const { return isFit_; }  // on the air, unless it is held back
    int32_t GetSilentFrames() const;       // of one that is fit; for ever of others

private:
    void Watch(bool isPlaying, const Limits& limits, int frames);

    std::atomic<bool> isFit_{false};
    std::atomic<int32_t> silentFrames_{0};

    // Of the audio thread.
    bool isHeldBack_ = false, isOpen_ = false, hasFallenSilent_ = false;
    int32_t returningFrames_ = 0;  // since the last long pause
    int32_t absentFrames_ = 0;
    CChannelRows rows_{2, kMaxBlockFrames};
    CSeamlessMixer fader_;
};
