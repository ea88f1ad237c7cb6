#pragma once

#include <cstdint>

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

// Starts audio on a thread of its own, since sound cards may take their time, and looks after it.
class CCorvexHwWatchdog : public CSimpleThreadHandler {
public:
    explicit CCorvexHwWatchdog(CNfProcBase& host) : host_(host) {}
    ~CCorvexHwWatchdog() override { thread_.Stop(); }

    void Start();  // returns at once
    void Stop();   // with all audio; may be called again, and from any thread

    static void TuneDevice(CNfPbAudio& device);  // before each start of its driver

private:
    void ThreadProc(CSimpleThread& thread) override;
    void RestartAudio();

    CNfProcBase& host_;
    CLogRation logRation_;
    CSimpleThread thread_{"CCorvexHwWatchdog::thread", this};
};
