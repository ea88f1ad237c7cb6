#pragma once

#include <atomic>
#include <cstdint>

#include "glisseo/mixing/ChannelRows.h"
#include "glisseo/mixing/DownMixSurround2.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/timers/UtilityTimer.h"
#include "tamberlink2/live/LiveRecv.h"

namespace tamberlink2 {

struct LiveInputSetup {
    int port = 6800;
    int outputRate = 48000, outputChannels = 2;
    bool silenceWhenIdle = true;  // else Read leaves the buffers alone while nothing is received

    // --- Idle: no program switches this off ---
    bool is24Bit = true;
};

// A Tamberlink stream as an input: on the engine's clock, with the engine's channels, behind a gain.
class CLiveRecvMgr final : public CLiveRecv, private CUtilityTimerCallback {
public:
    ~CLiveRecvMgr() override { Stop(); }

    [[nodiscard]] bool Start(const LiveInputSetup& setup);
    void RequestStop() override;
    void Stop() override;

    CFifoResampler& GetResampler() { return resampler_; }
    CDitheredVolumeControl& GetGain() { return gain_; }

    // The audio thread. False also while it delivers silence because its buffer is still filling.
    bool Read(int32_t* const* channels, int frames);
    bool IsDelivering() const { return isDelivering_; }  // Read replaces the buffers

private:
    void OnBlock(const int32_t* const* channels, const LiveFormat& format) override;
    void PutDownmix(const int32_t* const* channels, int frames);
    void OnTimer(CUtilityTimer*) override;

    LiveInputSetup setup_;
    CFifoResampler resampler_;
    CDitheredVolumeControl gain_;
    std::atomic<bool> isDelivering_{false};
    std::atomic<int> inputRate_{0};  // that the resampler is set to; 0 starts it anew
    CUtilityTimer supervisionTimer_;

    // Of the receive thread.
    CDownMixSurround2 downmix_;
    CChannelRows downmixed_{2, kMaxDatagramBytes / 12};  // six channels of two bytes
};

}  // namespace tamberlink2
