#pragma once

#include <mutex>

#include "aoip/clock/MediaClock.h"
#include "aoip/clock/SxClockPTP.h"
#include "aoip/clock/SxClockVeltra.h"
#include "nfcommonlib/audio/streams/RtpBufferLogic.h"
#include "nfcommonlib/threads/SimpleMutex.h"

namespace aoip {

enum ClockMode : int32_t { kClockOff, kClockSonaplex, kClockPtp };

inline constexpr int kTimeCriticalPriority = 15;

struct CSxClockSettings {
    platform::CEvent* wakeEvent = nullptr;  // of the thread that calls PollReceivers
    CMediaClock::Settings media;
};

struct CSxClockStatus {
    bool isReceiving = false;
    bool hasCurrentPackets = false;
    int masterPriority = 0;  // with PTP: the domain
    uint32_t masterIp = 0;
    CMediaClock::RecentEvents recent;
    int mode = kClockOff;
    int ptpClockCount = 0;
    uint64_t masterIdentity = 0, grandmasterIdentity = 0;  // while packets are current
    int ptpDomain = 0, ptpVersion = 0;
    bool isTwoStep = false;
    int averageError = 0;  // samples
    std::vector<SxClockLine> lines;
};

// The clock that paces and stamps all senders: a media clock that ticks on an absolute schedule, and the receiver that
// steers it. Without a master it runs free. Nothing wakes up for a tick: who asks for the time makes up for those that
// have passed. Any thread but an audio thread may use it.
class CSxClock final : private CSxClockListener {
public:
    CSxClock();
    ~CSxClock() { Stop(); }

    void Start(const CSxClockSettings& settings);  // no socket opens before
    void Stop();

    void SetClockMode(int mode);
    void SetRecvAddress(uint32_t address, int network = 0);
    void SetDelayReqMulticast(bool on);
    void SetPtpDomain(int domain);
    void SetDeadBandScale(float scale) { media_.SetDeadBandScale(scale); }

    // Reads what has come and sends what is due. Returns after how many ms to call it again when nothing comes.
    uint32_t PollReceivers();
    void Retake(bool force);

    uint32_t GetSampleTime();
    void SleepUntil(uint32_t sampleTime);  // at least until the next tick
    uint32_t GetOffset() const { return media_.GetOffset(); }
    bool IsLocked() const { return media_.IsLocked(platform::TickCount()); }
    CSxClockStatus GetStatus();

    // --- Idle: no program switches these on ---
    int GetClockMode() const { return mode_; }

private:
    uint32_t CountTicks();  // with their lock held
    void OnMasterTime(const SxMasterTime& time) override;
    void OnNewMaster() override;
    void OpenReceiver();

    CSxClockSettings settings_;
    std::mutex tickMutex_;    // guards the ticks of the media clock and the time of the next one
    int64_t nextTickNs_ = 0;  // as platform::MonotonicNs
    CMediaClock media_;
    std::atomic<int> mode_{kClockOff};
    CSxLog log_;

    CSimpleCritSec mutex_{"CSxClock::mutexMaintenance"};  // guards the following; ticks do without it
    bool isStarted_ = false;
    SxClockNetworks networks_{};
    CSxClockPTP ptp_{*this};
    CSxClockVeltra veltra_{*this};
    CSxClockReceiver* receiver_ = nullptr;
    CRtpBufferLogic checker_;  // keeps stray and repeated packets from the media clock
    uint32_t masterIp_ = 0;
};

}  // namespace aoip
