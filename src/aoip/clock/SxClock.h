#pragma once

#include "aoip/clock/MediaClock.h"
#include "aoip/clock/SxClockPTP.h"
#include "aoip/clock/SxClockVeltra.h"
#include "nfcommonlib/audio/streams/RtpBufferLogic.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfcommonlib/timers/UtilityTimer.h"

namespace aoip {

enum ClockMode : int32_t { kClockOff, kClockSonaplex, kClockPtp };

inline constexpr int kTimeCriticalPriority = 15;

struct CSxClockSettings {
    platform::CEvent* wakeEvent = nullptr;  // of the thread that calls PollReceivers; null: the clock polls each tick
    CMediaClock::Settings media;
    std::vector<platform::CEvent*> tickEvents;  // set after every tick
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

// The clock that paces and stamps all senders: a thread that ticks the media clock on an absolute schedule, and the
// receiver that steers it. Without a master it runs free. Any thread but an audio thread may use it.
class CSxClock final : private CSimpleThreadHandler, private CUtilityTimerCallback, private CSxClockListener {
public:
    CSxClock();
    ~CSxClock() override { Stop(); }

    void Start(const CSxClockSettings& settings);  // no socket opens before
    void PrepareStop();
    void Stop();

    void SetClockMode(int mode);
    void SetRecvAddress(uint32_t address, int network = 0);
    void SetDelayReqMulticast(bool on);
    void SetPtpDomain(int domain);
    void SetDeadBandScale(float scale) { media_.SetDeadBandScale(scale); }

    void PollReceivers();
    void Retake(bool force);

    int GetClockMode() const { return mode_; }
    uint32_t GetSampleTime() const { return media_.GetSampleTime(); }
    uint32_t GetOffset() const { return media_.GetOffset(); }
    bool IsLocked() const { return media_.IsLocked(platform::TickCount()); }
    CSxClockStatus GetStatus();

private:
    void ThreadProc(CSimpleThread& thread) override;
    void OnTimer(CUtilityTimer* timer) override;
    void OnMasterTime(const SxMasterTime& time) override;
    void OnNewMaster() override;
    void OpenReceiver();

    CSxClockSettings settings_;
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

    CUtilityTimer delayRequestTimer_;
    CSimpleThread thread_{"CSxClock::threadClock", this};
};

}  // namespace aoip
