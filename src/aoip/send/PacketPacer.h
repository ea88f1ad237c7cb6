#pragma once

#include <cstdint>
#include <optional>

#include "aoip/wire/SxLog.h"

namespace aoip {

// The media clock as a sender sees it, in its samples.
struct SxClockTick {
    uint32_t sampleTime = 0;
    uint32_t offset = 0;  // the master's time is the sample time less this
    bool hold = false;    // the engine has just started, and the clock may still jump
};

// Decides when a sender's next packet is due, and what timestamp it bears. Who is late gets one packet for each call
// until he has caught up; a jump of the clock starts anew without a burst.
class CPacketPacer {
public:
    struct Setup {
        int rateFactor = 1;
        int maxClockJump = 1024;

        // --- Idle: no program sets these, so their defaults hold ---
        float rateRatio = 1.0f;  // of the stream's clock to the network's
    };

    void Configure(const Setup& setup) { setup_ = setup; }
    std::optional<uint32_t> TakeDue(const SxClockTick& tick, int packetSamples);
    int GetSamplesToNext(const SxClockTick& tick,
                         int packetSamples) const;  // after TakeDue had none; of the media clock
    void Rest() { lastPacketTime_.reset(); }        // what passes from now on is not made up for
    bool IsHeld() const { return start_ == Start::Held; }

private:
    enum class Start { New, Held, Released };

    bool MayStart(bool hold);

    Setup setup_;
    Start start_ = Start::New;
    std::optional<uint32_t> lastPacketTime_;

    // --- Idle: no program switches these on ---
    std::optional<uint32_t> TakeDueAtOwnRate(const SxClockTick& tick, int packetSamples);
    double owedSamples_ = 0;
    uint32_t sentSamples_ = 0;
};

}  // namespace aoip
