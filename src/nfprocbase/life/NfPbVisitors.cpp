#include "nfprocbase/life/NfPbVisitors.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/service/ServiceMgr.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/Console.h"

using Block = NfProcBaseIpcBlock;

void CNfPbVisitors::Open() {
    ipc_ = CreateNfProcBaseIpc({.uniqueName = process_.GetLockName(),
                                .version = process_.setup->version,
                                .programPath = platform::ProgramPath(),
                                .commandLine = JoinCommandLine(platform::CurrentArguments()),
                                .isService = process_.startedByService && !service_.IsCommandLineTest(),
                                .isCommandLineTest = service_.IsCommandLineTest()});
    if (!ipc_) process_.log->Log(kLogWarning, "Other programs cannot reach this one: no shared memory");
}

void CNfPbVisitors::UpdateIPC() {
    if (!ipc_) return;
    CLogMgrClient& log = *process_.log;
    if (ipc_->GetByte(Block::kBlockConfigSave) != 0) callbacks_.blockConfigSaving();
    if (ipc_->GetByte(Block::kPrimeKillNow) != 0) {
        ipc_->SetByte(Block::kPrimeKillNow, 0);
        log.Log(kLogInfo, "UpdateIPC PrimeKillNow");
        callbacks_.stopWork();
    }
    if (!process_.startedByService) return;
    // Each request once: the number of a process that has ended is given to another one some day.
    const uint32_t processId = ipc_->GetHaltWhilePID();
    if (processId != std::exchange(seenHaltProcessId_, processId) && processId != 0) {
        log.Log(kLogInfo, "UpdateIPC HaltWhilePID %i", static_cast<int>(processId));
        if (platform::IsProcessRunning(processId)) {
            callbacks_.onHalt();
            service_.HaltWhileProcess(processId);
        }
    }
    if (ipc_->GetByte(Block::kRestartService) != 0) {
        log.Log(kLogInfo, "UpdateIPC RestartService");
        service_.RestartService();
    }
}

void CNfPbVisitors::Close() {
    UpdateIPC();
    ipc_.reset();
}

void PrimeKillRunningInstance(const CNfPbProcess& process) {
    const auto running = OpenNfProcBaseIpc(process.GetLockName(), process.setup->version);
    if (running) running->SetByte(Block::kPrimeKillNow, 1);
    platform::WriteStandardOutput(running ? "The running instance has been asked to stop its work.\n"
                                          : "No instance of this version is running.\n");
}
