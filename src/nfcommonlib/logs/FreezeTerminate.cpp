#include "nfcommonlib/logs/FreezeTerminate.h"

#include <algorithm>
#include <cstdarg>
#include <functional>
#include <utility>

#include "nfcommonlib/logs/LogAppend.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/system/files/RotateFiles.h"
#include "nfcommonlib/text/TimeTexts.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/system/Process.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kCheckMs = 2000;
constexpr int kLeastAllowanceMs = 1000;
constexpr uint32_t kReportsBeforeEnd = 2;
constexpr int kFreeChecksBeforeEnd = 5;
constexpr uint32_t kReportWaitMs = 1000;
constexpr uint32_t kCallbackLimitMs = 10000;
constexpr uint32_t kFlushedPauseMs = 250;
constexpr uint32_t kUnflushedPauseMs = 2000;
constexpr int kFrozenStatus = 99;
constexpr uint64_t kMaxLogBytes = 1 << 20;

template <class Registry>
class CRegistryGuard {
public:
    explicit CRegistryGuard(Registry& registry) : registry_(registry) { registry_.LockRegistry(); }
    ~CRegistryGuard() { registry_.UnlockRegistry(); }
    CRegistryGuard(const CRegistryGuard&) = delete;
    CRegistryGuard& operator=(const CRegistryGuard&) = delete;

private:
    Registry& registry_;
};

// Consoles, disks and callbacks may hang like the rest of the process; the watchdog only waits so long for them. The
// event tells when the work is done after all, or was never begun.
std::shared_ptr<platform::CEvent> RunAside(std::function<void()> work, uint32_t limitMs) {
    auto done = std::make_shared<platform::CEvent>(platform::ResetMode::Manual);
    platform::CThread thread;
    const bool isStarted = thread.Start("freeze report", [work = std::move(work), done] {
        work();
        done->Set();
    });
    if (!isStarted) done->Set();
    if (!done->Wait(limitMs)) thread.Detach();
    return done;
}

const char* TextOrEmpty(const char* text) {
    return text ? text : "";
}

std::string MakeText(const char* format, ...) __attribute__((format(printf, 1, 2)));
std::string MakeText(const char* format, ...) {
    char text[256];
    va_list arguments;
    va_start(arguments, format);
    platform::FormatBufferV(text, sizeof text, format, arguments);
    va_end(arguments);
    return text;
}

}  // namespace

CFreezeTerminate::~CFreezeTerminate() {
    Stop();
}

void CFreezeTerminate::Start(const FreezeTerminateSettings& settings) {
    Stop();
    settings_ = settings;
    callback_ = settings.callback;
    enabled_ = true;
    thread_.Start();
}

void CFreezeTerminate::Stop() {
    thread_.Stop();
}

void CFreezeTerminate::RequestStop() {
    thread_.RequestStop();
}

void CFreezeTerminate::Wake() {
    thread_.Wake();
}

TimedOperation* CFreezeTerminate::TimedOperationStart(const char* name, int limitMs, int graceMs) {
    if (!enabled_) return nullptr;
    const CGrabSimpleMutex guard(&listMutex_, "timedOperationStart");
    TimedOperation& operation = operations_.emplace_back(
        TimedOperation{.startTick = platform::TickCount(), .limitMs = limitMs, .graceMs = graceMs});
    platform::FormatBuffer(operation.name, sizeof operation.name, "%s", name);
    return &operation;
}

void CFreezeTerminate::TimedOperationEnd(TimedOperation* operation) {
    if (!operation) return;
    const CGrabSimpleMutex guard(&listMutex_, "timedOperationEnd");
    operations_.remove_if([operation](const TimedOperation& known) { return &known == operation; });
}

void CFreezeTerminate::ThreadProc(CSimpleThread& thread) {
    while (thread.WaitForStop(kCheckMs)) {
        std::vector<Finding> findings;
        CheckThreads(findings);
        CheckMutexes(findings);
        CheckTimedOperations(findings);
        if (findings.empty()) continue;
        if (IsHeldUp()) {
            for (Finding& finding : findings) finding.isTerminating = false;
        }
        Report(findings);
    }
}

// Behind a disk that does not answer, the process would neither end nor start anew. So it goes on as it can. A slow one
// lets go for a moment now and then, which must not end the process either.
bool CFreezeTerminate::IsHeldUp() {
    freeChecks_ = platform::IsHeldUpByDevice() ? 0 : freeChecks_ + 1;
    return freeChecks_ < kFreeChecksBeforeEnd;
}

void CFreezeTerminate::CheckThreads(std::vector<Finding>& findings) {
    CSimpleThreadManager& registry = CSimpleThreadManager::Get();
    const CRegistryGuard guard(registry);
    for (CSimpleThread* const thread : registry.GetList()) {
        if (!thread_.IsRunning()) return;
        const size_t count = findings.size();
        if (thread->IsActive()) CheckThread(*thread, findings);
        thread->reportCounter = findings.size() > count ? thread->reportCounter + 1 : 0;
    }
}

void CFreezeTerminate::CheckThread(CSimpleThread& thread, std::vector<Finding>& findings) const {
    const auto add = [&](const char* what, int elapsedMs, int generalLimitMs) {
        const int limitMs = thread.GetFreezeLimit() != 0 ? thread.GetFreezeLimit() : generalLimitMs;
        if (elapsedMs <= limitMs) return;
        const std::string text =
            MakeText("thread %s (%s) [%s] %s: (%i ms)", thread.GetName().c_str(), TextOrEmpty(thread.GetStateText()),
                     TextOrEmpty(thread.GetActivityText()), what, elapsedMs);
        findings.push_back(MakeFinding(text, elapsedMs - limitMs, thread.GetFreezeGrace(), thread.reportCounter));
    };
    if (thread.IsStopping()) {
        add("isn't stopping", static_cast<int>(thread.GetStopElapsed()), settings_.threadStopLimitMs);
    } else if (!thread.IsStallCheckExempt() && !thread.IsInWait()) {
        // An endless wait tells nothing about the work between two of them; as a signed number it is negative.
        const int allowanceMs = std::max(static_cast<int>(thread.GetLastWait()), kLeastAllowanceMs);
        const int sinceHeartbeatMs = static_cast<int>(platform::TickCount() - thread.GetHeartbeat());
        add("is stalled", sinceHeartbeatMs - allowanceMs, settings_.threadStallLimitMs);
    }
}

void CFreezeTerminate::CheckMutexes(std::vector<Finding>& findings) {
    CSimpleMutexManager& registry = CSimpleMutexManager::Get();
    const CRegistryGuard guard(registry);
    for (CSimpleMutexBase* const lock : registry.GetList()) {
        if (!thread_.IsRunning()) return;
        const int waitMs = static_cast<int>(lock->GetWaitTime());
        if (waitMs <= settings_.lockWaitLimitMs) {
            lock->reportCounter = 0;
            continue;
        }
        const std::string text = MakeText("running mutex %s stalled %.63s for %i ms, owned by %s", lock->GetTitle(),
                                          TextOrEmpty(lock->GetWaitingWhere()), waitMs, lock->GetOwnerWhere());
        findings.push_back(MakeFinding(text, waitMs - settings_.lockWaitLimitMs, 0, lock->reportCounter++));
    }
}

void CFreezeTerminate::CheckTimedOperations(std::vector<Finding>& findings) {
    const CGrabSimpleMutex guard(&listMutex_, "CheckTimedOperations()");
    for (TimedOperation& operation : operations_) {
        const int elapsedMs = static_cast<int>(platform::TickCount() - operation.startTick);
        if (elapsedMs <= operation.limitMs) {
            operation.reportCounter = 0;
            continue;
        }
        const std::string text = MakeText("operation %s is taking too long: (%i ms)", operation.name, elapsedMs);
        findings.push_back(
            MakeFinding(text, elapsedMs - operation.limitMs, operation.graceMs, operation.reportCounter++));
    }
}

CFreezeTerminate::Finding CFreezeTerminate::MakeFinding(const std::string& text, int exceededMs, int graceMs,
                                                        uint32_t reportCount) const {
    if (graceMs == 0) graceMs = settings_.gracePeriodMs;
    return {text, exceededMs, graceMs, reportCount, exceededMs > graceMs && reportCount >= kReportsBeforeEnd};
}

void CFreezeTerminate::Report(const std::vector<Finding>& findings) {
    const auto write = [findings, logFile = settings_.logFile] {
        for (const Finding& finding : findings) {
            DebugPrintf("FreezeTerminate: %s (exceeded %i, GP %i, ctr %i)\n", finding.text.c_str(), finding.exceededMs,
                        finding.graceMs, static_cast<int>(finding.reportCount));
            CLogAppend file;
            const bool isLogged = (finding.reportCount == 0 || finding.isTerminating) && !logFile.empty();
            if (isLogged) RotateLargeFile(logFile, kMaxLogBytes);
            if (!isLogged || !file.Open(logFile)) continue;
            file.Printf("%s %s (EX %i GP %i)%s\n", GetLocalTimeString().c_str(), finding.text.c_str(),
                        finding.exceededMs, finding.graceMs, finding.isTerminating ? " - TERMINATING" : "");
        }
    };
    // While one report hangs, more would only pile up.
    if (!lastReport_ || lastReport_->Wait(0)) lastReport_ = RunAside(write, kReportWaitMs);
    if (std::any_of(findings.begin(), findings.end(), [](const Finding& f) { return f.isTerminating; })) Terminate();
}

void CFreezeTerminate::Terminate() {
    if (CFreezeTerminate_Callback* const callback = callback_) {
        RunAside([callback] { callback->OnTerminate(); }, kCallbackLimitMs);
    }
    const auto writeLogs = [] {
        if (CLogMgr* const logs = GetLogMgr()) logs->Flush();
    };
    RunAside(writeLogs, kReportWaitMs);
    const auto flush = [] {
        const bool isFlushing = FlushAllConsoles();
        if (!isFlushing) DebugPrintf("unable to flush so we wait 2 seconds\n");
        platform::SleepMs(isFlushing ? kFlushedPauseMs : kUnflushedPauseMs);
    };
    RunAside(flush, kUnflushedPauseMs);
    platform::EndProcess(kFrozenStatus);
}

CFreezeTerminate& GetFreezeTerminate() {
    static CNeverDestroyed<CFreezeTerminate> watchdog;
    return watchdog.Get();
}
