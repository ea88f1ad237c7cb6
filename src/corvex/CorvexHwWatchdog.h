#pragma once

#include <cstdint>

#include "corvex/appliance/ManagementCard.h"
#include "nfcommonlib/logs/LogRation.h"
#include "nfcommonlib/threads/SimpleThread.h"

class CNfPbAudio;
class CNfProcBase;

// When no device has delivered a block for so long that restarts of single devices evidently don't help, all of them
// are stopped and started together, at most once a minute.
class CAudioSilenceRule {
public:
    bool NeedsRestart(uint32_t nowTick, bool isAnyRunning);

private:
    uint32_t lastSeen_ = 0, lastRestart_ = 0;
    bool isStarted_ = false, hasRestarted_ = false;
};

// Starts audio on a thread of its own, since sound cards may take their time, and looks after it. An appliance's
// management card gets its clock first, and bypasses the computer for as long as that has no audio to give.
class CCorvexHwWatchdog : public CSimpleThreadHandler {
public:
    explicit CCorvexHwWatchdog(CNfProcBase& host) : host_(host) {}
    ~CCorvexHwWatchdog() override { thread_.Stop(); }

    void Start();  // returns at once
    void Stop();   // with all audio; may be called again, and from any thread

    CManagementCard& GetCard() { return card_; }

    static void TuneDevice(CNfPbAudio& device);  // before each start of its driver

private:
    void ThreadProc(CSimpleThread& thread) override;
    void RestartAudio();

    CNfProcBase& host_;
    CManagementCard card_;
    bool isBypassed_ = true;  // from each start of audio to the first block; for the thread alone
    CLogRation logRation_;
    CSimpleThread thread_{"CCorvexHwWatchdog::thread", this};
};
