#pragma once

#include <atomic>

#include "aoip/clock/SxClockReceiver.h"
#include "nfcommonlib/audio/rates/Averager.h"

namespace aoip {

// A counter of 48 kHz samples that follows a master: it runs 417 ppm fast or slow while it is outside a dead band, and
// takes a new offset when it stays far off. The counter itself never jumps.
//
// One thread at a time ticks, and one steers; any may ask.
class CMediaClock {
public:
    struct Settings {
        int tickMs = 1;
        float deadBandFactor = 2.0f;  // of half a tick
        int resyncThreshold = 12000;  // samples

        int64_t GetTickNs() const { return tickMs * int64_t{1'000'000}; }
    };
    struct RecentEvents {
        bool slowedDown = false, spedUp = false, resynced = false, inBand = false;
    };

    CMediaClock();
    void Configure(const Settings& settings);  // before the first tick

    void Tick();

    void Steer(const SxMasterTime& time, TickMs now);
    void Restart(TickMs now);  // another source: it is not locked, and takes a distant time at once
    void TrustNextTime() { farPackets_ = kFarPacketsBeforeResync; }
    void SetDeadBandScale(float scale) { deadBandScale_ = scale; }

    uint32_t GetSampleTime() const { return sampleTime_; }
    uint32_t GetOffset() const { return offset_; }  // the master's time is the sample time less this
    bool HasCurrentPackets() const { return syncTicks_ > 0; }
    bool IsLocked(TickMs now) const;
    int GetAverageError() const { return error_.GetAverage(); }  // samples
    RecentEvents GetRecentEvents(TickMs now) const;

private:
    static constexpr int kFarPacketsBeforeResync = 15;

    void ExpectNextPacket(std::optional<int> logInterval);
    void Resync(uint32_t masterTime, int distance, TickMs now);
    void ForgetError();

    Settings settings_;
    uint32_t nominalStep_ = 0;  // 1/65536 samples for each tick
    uint64_t accumulator_ = 0;
    std::atomic<uint32_t> step_{0}, sampleTime_{0}, offset_{0};
    std::atomic<int> syncTicks_{0}, steerTicks_{0};  // until the master counts as gone; until the step is nominal again
    std::atomic<float> deadBandScale_{1.0f};
    int farPackets_ = kFarPacketsBeforeResync;
    CAverager error_;
    CEventStamp begun_, slowedDown_, spedUp_, resynced_, inBand_;
};

}  // namespace aoip
