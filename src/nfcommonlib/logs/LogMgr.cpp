#include "nfcommonlib/logs/LogMgr.h"

#include <algorithm>
#include <atomic>

#include "nfcommonlib/logs/LogMgrInstance.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/threads/Clock.h"

namespace {

constexpr int kIdlePriority = -15;
constexpr int kFreezeLimitMs = 60000;
constexpr uint32_t kPassMs = 1000;

std::atomic<CLogMgr*> globalLogMgr{nullptr};

}  // namespace

CLogMgr::CLogMgr() : thread_("CLogMgr::thread", this), mutex_("CLogMgr::mutex") {}

CLogMgr::~CLogMgr() {
    Shutdown();
}

void CLogMgr::Configure(const CLogMgrConfig& config) {
    StopThread();  // it walks the logs and reads the settings
    {
        const CGrabSimpleCritSec guard(&mutex_, "Configure");
        config_ = config;
        for (const CLogMgrSettings& settings : config.logs) {
            auto& log = logs_[ToUpperString(settings.name)];
            if (!log) log = std::make_shared<CLogMgrInstance>(*this, settings);
        }
    }
    if (!config.folder.empty()) StartThread(config.folder);
}

void CLogMgr::StartThread(const std::string& folder) {
    StopThread();
    config_.folder = folder;
    if (!folder.empty()) AddTrailingBackslash(config_.folder);
    thread_.SetPriority(kIdlePriority);
    thread_.SetFreezeLimits(kFreezeLimitMs, kFreezeOnlyReported);  // a disk that hangs must not end the programme
    thread_.Start();
}

void CLogMgr::WakeAll() {
    Wake();
    for (const auto& [name, log] : logs_) log->WakeEchoConsole();
}

void CLogMgr::StartEchoConsoles(int basePort) {
    const CGrabSimpleCritSec guard(&mutex_, "StartEchoConsoles");
    for (const auto& [name, log] : logs_) log->StartEchoConsole(basePort++);
}

void CLogMgr::StopThread() {
    WakeAll();
    thread_.Stop();
}

void CLogMgr::Shutdown() {
    StopThread();
    const CGrabSimpleCritSec guard(&mutex_, "Shutdown");
    logs_.clear();
}

CLogMgrInstance* CLogMgr::GetInstance(const std::string& name) {
    const CGrabSimpleCritSec guard(&mutex_, "GetInstance");
    const auto found = logs_.find(ToUpperString(name));
    return found != logs_.end() ? found->second.get() : nullptr;
}

void CLogMgr::Flush() {
    bytesWritten_ += FlushAll();
}

void CLogMgr::SetSynchronous(bool on) {
    for (const auto& [name, log] : logs_) log->SetSynchronous(on);
}

void CLogMgr::LogvToAll(int level, const char* format, va_list arguments, bool queueOnInactive) {
    for (const auto& [name, log] : logs_) {
        if (!log->IsActive() && !queueOnInactive) continue;
        va_list copy;
        va_copy(copy, arguments);
        log->Logv(level, format, copy, log->IsActive());
        va_end(copy);
    }
}

// Without the lock: a disk may hang, and others ask for their logs meanwhile.
int CLogMgr::FlushAll() {
    std::vector<std::shared_ptr<CLogMgrInstance>> logs;
    {
        const CGrabSimpleCritSec guard(&mutex_, "FlushAll");
        for (const auto& [name, log] : logs_) logs.push_back(log);
    }
    int bytes = 0;
    for (const auto& log : logs) {
        if (!log->IsSynchronous()) bytes += log->WriteOut();
    }
    return bytes;
}

void CLogMgr::ThreadProc(CSimpleThread& thread) {
    uint32_t due = platform::TickCount();
    while (thread.WaitForStop(kPassMs)) {
        for (const auto& [name, log] : logs_) {
            log->Unsquelch();
            if (log->TakeUrgent()) bytesWritten_ += log->WriteOut();
        }
        if (platform::TickCount() - due < static_cast<uint32_t>(config_.periodMs)) continue;
        bytesWritten_ += FlushAll();
        Cleanup();
        due += static_cast<uint32_t>(config_.periodMs);
    }
    Flush();
}

void CLogMgr::Cleanup() {
    const uint32_t now = platform::TickCount();
    const bool isMuchWritten = bytesWritten_ >= config_.cleanupAfterMiB * kBytesPerMiB;
    if (!isMuchWritten && lastCleanup_.IsYoungerThan(now, config_.cleanupIntervalMs)) return;
    lastCleanup_.Set(now);

    struct Candidate {
        CLogMgrInstance* log;
        CLogMgrInstance::FoundFile file;
    };
    std::vector<Candidate> candidates;
    uint64_t total = 0;
    for (const auto& [name, log] : logs_) {
        for (CLogMgrInstance::FoundFile& file : log->ScanFiles(platform::LocalTimeNow())) {
            total += file.size;
            candidates.push_back({log.get(), std::move(file)});
        }
    }
    std::stable_sort(candidates.begin(), candidates.end(),
                     [](const Candidate& a, const Candidate& b) { return a.file.IsOlderThan(b.file); });

    const auto space = platform::GetDiskSpace(config_.folder);
    uint64_t freeBytes = space ? space->freeBytes : UINT64_MAX / 2;
    for (const Candidate& candidate : candidates) {
        const bool isDiskLow = freeBytes < static_cast<uint64_t>(config_.minFreeMiB * kBytesPerMiB);
        const int limitMiB =
            isDiskLow ? std::min(config_.maxTotalMiB, config_.maxTotalLowDiskMiB) : config_.maxTotalMiB;
        if (total <= static_cast<uint64_t>(limitMiB * kBytesPerMiB)) break;
        if (!candidate.log->DeleteOldFile(candidate.file)) continue;
        freeBytes += candidate.file.size;
        total -= candidate.file.size;
    }
}

void SetGlobalLogMgr(CLogMgr* manager) {
    globalLogMgr = manager;
}

CLogMgr* GetLogMgr() {
    return globalLogMgr;
}

void SetLogSynchronous(CLogMgr* manager, bool on) {
    if (manager) manager->SetSynchronous(on);
}

void WakeLogMgr(CLogMgr* manager) {
    if (manager) manager->Wake();
}

void LogToAll(CLogMgr* manager, int level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    if (manager) manager->LogvToAll(level, format, arguments, false);
    va_end(arguments);
}

void LogToAllQueued(CLogMgr* manager, int level, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    if (manager) manager->LogvToAll(level, format, arguments, true);
    va_end(arguments);
}
