#include "nfprocbase/life/NfPbFreezeGuard.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/life/NfPbPower.h"
#include "nfprocbase/logs/NfPbLogs.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kForcedEndStatus = 692;    // 180 for whoever started the process
constexpr uint32_t kSaveLimitMs = 3000;  // what hangs may have locked the tree
constexpr uint32_t kFlushLimitMs = 1000;
constexpr uint32_t kLastSaveLimitMs = 600, kLastWordsLimitMs = 300;  // of a stop that hangs

}  // namespace

CNfPbFreezeGuard::~CNfPbFreezeGuard() {
    GetFreezeTerminate().Stop();
    GetFreezeTerminate().SetCallback(nullptr);
}

void CNfPbFreezeGuard::Start() {
    const std::string program = StripExtension(GetFileNamePart(platform::ProgramPath()));
    GetFreezeTerminate().Start({.threadStopLimitMs = 5000,
                                .threadStallLimitMs = 5000,
                                .lockWaitLimitMs = 5000,
                                .gracePeriodMs = 60000,
                                .logFile = process_.GetDumpFolder() + program + "_freeze.log.txt",
                                .callback = this});
}

// The freeze watchdog's own thread is among them, yet it has to guard the rest of the way.
void CNfPbFreezeGuard::EndAllThreads() {
    const bool isGuarded = GetFreezeTerminate().IsRunning();
    PrimeKillAllThreads();
    if (!isGuarded) return;
    GetFreezeTerminate().Stop();
    Start();
}

void CNfPbFreezeGuard::ForceTerminate(const char* reason) {
    logs_.startup.Log(kLogDebug, "FORCE TERMINATE: %s", reason);
    DebugPrintf("FORCE TERMINATE: %s\n", reason);
    process_.hooks->OnForceTerminate();
    RunWithin(kSaveLimitMs, saveState_);
    RunWithin(kFlushLimitMs, [this] { logs_.Flush(); });
    platform::EndProcess(kForcedEndStatus);
}

void CNfPbFreezeGuard::LeaveHungStop() {
    RunWithin(kLastSaveLimitMs, [this] {
        secureHardware_();
        process_.hooks->OnFreezeTerminate();
        saveState_();
    });
    RunWithin(kLastWordsLimitMs, [this] {
        std::string names;
        for (const std::string& name : CSimpleThreadManager::Get().GetNamesOfStopping()) names += " " + name;
        logs_.startup.Log(kLogWarning, "The end is not waited for any longer; what hangs:%s",
                          names.empty() ? " unknown" : names.c_str());
        logs_.Flush();
    });
}

void CNfPbFreezeGuard::OnTerminate() {
    logs_.startup.Log(kLogAlert, "FreezeTerminate callback OnTerminate");
    secureHardware_();
    process_.hooks->OnFreezeTerminate();
    RunWithin(kSaveLimitMs, saveState_);
    if (!process_.startedByService) RelaunchExe();
}

bool RunWithin(uint32_t limitMs, const std::function<void()>& work) {
    const auto done = std::make_shared<platform::CEvent>();
    platform::CThread thread;
    const auto body = [done, work] {
        work();
        done->Set();
    };
    if (!thread.Start("RunWithin", body)) {
        work();
        return true;
    }
    if (done->Wait(limitMs)) return true;
    thread.Detach();
    return false;
}
