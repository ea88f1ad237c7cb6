#pragma once

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Event.h"

// Told just before a hung process is ended, on a thread of its own. What takes longer than ten seconds is cut off.
class CFreezeTerminate_Callback {
public:
    virtual void OnTerminate() = 0;

protected:
    ~CFreezeTerminate_Callback() = default;
};

struct FreezeTerminateSettings {
    int threadStopLimitMs = 5000;   // from Stop to the end of the body
    int threadStallLimitMs = 5000;  // without a sign of life
    int lockWaitLimitMs = 5000;
    int gracePeriodMs = 60000;  // beyond the limit, then the process ends
    std::string logFile;        // none when empty
    CFreezeTerminate_Callback* callback = nullptr;
};

struct TimedOperation {
    uint32_t startTick;
    int limitMs;
    int graceMs;
    char name[64];
    uint32_t reportCounter;
};

// Ends a process that hangs, so that whoever supervises it can start it anew. Every two seconds it looks at all
// threads, locks and announced operations and reports what exceeds its limit; after the grace period, and at least
// three reports, the process ends with status 99; but only when no disk or device has held it up for ten seconds, which
// a start would not cure.
class CFreezeTerminate : public CSimpleThreadHandler {
public:
    CFreezeTerminate() = default;
    ~CFreezeTerminate() override;

    void Start(const FreezeTerminateSettings& settings);
    void Stop();
    void RequestStop();  // does not wait
    void Wake();         // checks at once
    bool IsRunning() const { return thread_.IsActive(); }
    void SetCallback(CFreezeTerminate_Callback* callback) { callback_ = callback; }

    // Something that must not take longer than the limit. Grace 0 is the general one; names keep 63 characters. Null,
    // which TimedOperationEnd accepts, before the first Start. Any thread.
    TimedOperation* TimedOperationStart(const char* name, int limitMs, int graceMs = 0);
    void TimedOperationEnd(TimedOperation* operation);

private:
    // Something beyond its limit.
    struct Finding {
        std::string text;
        int exceededMs;
        int graceMs;
        uint32_t reportCount;  // earlier reports of the same hang
        bool isTerminating;
    };

    void ThreadProc(CSimpleThread& thread) override;
    Finding MakeFinding(const std::string& text, int exceededMs, int graceMs, uint32_t reportCount) const;
    bool IsHeldUp();
    void CheckThreads(std::vector<Finding>& findings);
    void CheckThread(CSimpleThread& thread, std::vector<Finding>& findings) const;
    void CheckMutexes(std::vector<Finding>& findings);
    void CheckTimedOperations(std::vector<Finding>& findings);
    void Report(const std::vector<Finding>& findings);
    [[noreturn]] void Terminate();

    FreezeTerminateSettings settings_;
    std::atomic<CFreezeTerminate_Callback*> callback_{nullptr};
    std::atomic<bool> enabled_{false};
    CSimpleMutex listMutex_{"CFreezeTerminate::mutexListTimedOperation"};
    std::list<TimedOperation> operations_;
    std::shared_ptr<platform::CEvent> lastReport_;  // signalled when it has been written
    int freeChecks_ = 0;                            // of a hang, since no thread waits for a disk or a device
    CSimpleThread thread_{"CFreezeTerminate::thread", this};
};

// The process's own. The process host starts it.
CFreezeTerminate& GetFreezeTerminate();
