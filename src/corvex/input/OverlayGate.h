#pragma once

#include <atomic>
#include <cstdint>

#include "corvex/BlockLimits.h"
#include "corvex/input/InputRowFader.h"
#include "corvex/input/InputSources.h"
#include "corvex/input/SourceMeter.h"
#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/SeamlessMixer.h"

// Lets an overlay onto the air from its first sound on until it ends, block by block, and measures it. One that the
// silence rule keeps off plays on unheard.
class COverlayGate {
public:
    // One that opens by itself knows when it has something to play, and fades in on its own.
    explicit COverlayGate(bool opensByItself = false) : opensByItself_(opensByItself) {}
    void Init(int sampleRate) { meter_.Init(sampleRate); }

    // The audio thread, every block. True while the overlay is on the air.
    bool Play(CInputOverlay& overlay, const ChannelMix& mix, int32_t threshold, int32_t* const* programme, int frames);

    // --- Any thread ---
    void KeepOff(bool isKeptOff) { isKeptOff_ = isKeptOff; }
    SourceSound GetSound() const { return meter_.Get(); }

private:
    const bool opensByItself_;
    CSourceMeter meter_;
    std::atomic<bool> isKeptOff_{false};

    // Of the audio thread.
    CChannelRows rows_{2, kMaxBlockFrames};
    CSeamlessMixer fader_;
};
