#pragma once

#include <array>

class ClipCore;
struct ChainBlockRecord;

// What an observer is shown of an intermediate signal. Valid only during its call.
struct ProbeRecord {
    static constexpr int kUnset = 0xDEAD;

    const ChainBlockRecord* block_record = nullptr;
    const ClipCore* engine = nullptr;
    int tap = kUnset;   // a ClipTap, or the number of the pass that has just ended
    bool list = false;  // both channels at once
    std::array<const float*, 2> buffers{};
    int buffer_count = kUnset;  // of a list, else -1
    int channel = kUnset;       // the entry of buffers that counts when it is no list
};

void tap_record_init(ProbeRecord& record, const ChainBlockRecord* block, const float* buffer, int channel);
void tap_record_init(ProbeRecord& record, const ChainBlockRecord* block, const float* left, const float* right);

// Idle. A developer's window on the signals inside the clippers. Called on the processing threads.
class ClipObserver {
public:
    virtual ~ClipObserver() = default;
    virtual void on_channels(const ProbeRecord&) {}  // both channels, from the composite clipper
    virtual void on_buffer(const ProbeRecord&) {}    // one channel, from its engine
    virtual void on_tap_done(const ProbeRecord&) {}  // after a block, once for each tap number
};

// Shows an observer the signals of one channel.
struct ClipTaps {
    ClipObserver* observer = nullptr;
    int channel = 0;
    const ClipCore* engine = nullptr;

    void show(int tap, const float* signal) const;
};

// Taps of the four-band clip. The passes of a band use consecutive numbers from the one given here; bass passes take
// two each, before and after their clean-up.
enum ClipTap {
    kTapBassUnclipped = 22,
    kTapDeepBassPasses = 23,
    kTapLowBandBeforeClamp = 35,
    kTapDeepBassDone = 36,
    kTapBassPasses = 37,
    kTapBassBeforeClamp = 49,
    kTapBassClamped = 50,
    kTapBassMerged = 51,
    kTapBassSplit = 52,
    kTapMidbassSplit = 53,
    kTapMidbassPasses = 54,
    kTapMidbassClamped = 57,
    kTapMidbassDone = 58,
    kTapMidUnclipped = 59,
    kTapMidbassBelowMid = 60,
    kTapMidSplit = 61,
    kTapMidPasses = 64,
    kTapMidClipped = 66,
    kTapMidDone = 67,
    kTapHighShaped = 68,
    kTapHighCleaned = 69,
    kTapHighClipped = 70,
    kTapHighDone = 71,
    kTapPostClipPasses = 72,
    kTapPostClipDone = 85,
};
