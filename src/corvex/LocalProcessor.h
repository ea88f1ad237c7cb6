#pragma once

#include <atomic>
#include <cstdint>

#include "corvex/BlockLimits.h"
#include "corvexlib/processor/GlisseoNfSupport.h"
#include "glisseo/mixing/Delay.h"
#include "glisseo/mixing/SeamlessMixer.h"

// The engine's own programme processor: gain riding and four bands, without a final limiter, since the stereo generator
// clips. A station that has its processor elsewhere switches it off, or lets it step in only for the backup sources. It
// runs all the same, so that its gains are right when it is faded in, and the latency is the same either way.
class CLocalProcessor {
public:
    void DeclareSwitch(CNfBuilder& tree);            // on the input's page
    void Declare(CNfBuilder& tree, int sampleRate);  // fills the builder's current core
    void DeclareStatus(CNfBuilder& tree);            // its last page

    // Any thread.
    void SetOnMainInput(bool on) { isOnMainInput_ = on; }
    bool IsInUse() const;
    int GetLatencyFrames() const { return processor_.GetLatency(blockFrames_); }

    void UpdateStatus(int framesToListener);  // every 250 ms; meters are held back until their audio is heard

    // The audio thread. Left and right, in place; the result may peak far above full scale.
    void Process(int32_t* const* programme, int frames);

private:
    enum Mode : int32_t { kOff, kOn, kAuto };
    struct Values {
        int32_t mode = kOn;
    };

    CNfBoundRecord<Values> values_{"CLocalProcessor", [this](const Values& values) { mode_ = values.mode; }};
    std::atomic<int> mode_{kOn};
    std::atomic<bool> isOnMainInput_{true};
    CGlisseoNfSupport processor_;
    CNfParameter *status_ = nullptr, *bypass_ = nullptr;  // of the tree

    std::atomic<int> blockFrames_{0};  // 0 until there is audio
    CChannelRows processed_{2, kMaxBlockFrames};
    CDelay dryDelay_;
    CSeamlessMixer fader_;
};
