#pragma once

#include <string>
#include <vector>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/backup/NfPbDownloadLogs.h"
#include "nfprocbase/backup/NfPbRemoteBackup.h"
#include "nfprocbase/backup/NfPbUserSaveConfig.h"
#include "nftcp/server/NfTcpServer.h"

// What a service that cannot start offers instead: a small tree on the remote port, with which an operator far away
// fetches the crash reports, restores a backup or goes back to older software. No audio, and no settings are loaded or
// saved. It asks for the stored administrator's password; when there is none to be read, only this machine gets in.
class CNfPbRecovery final : private CNfParameterCallback, private CSimpleThreadHandler {
public:
    CNfPbRecovery(const CNfPbProcess& process, const CNfPbUpkeepCalls& calls) : process_(process), calls_(calls) {}
    ~CNfPbRecovery() override;

    // Returns at once, also while the port is taken.
    void EnterRecoveryMode(CNfProductInfo product);

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbRecovery"; }
    void ThreadProc(CSimpleThread& thread) override;

    void DeclareMainPage();
    void DeclarePackages(const char* keyStart, const char* titleStart, int firstNumber);
    void DeclareBackups();
    CNfParameter& AddCommand(const std::string& key, const CStringAbbr& title, int id, bool endsColumn);
    CNfTcpServerInitStruct ReadServerSettings();
    void RestoreBackupFile(const std::string& path);

    const CNfPbProcess& process_;
    const CNfPbUpkeepCalls& calls_;
    CNfBuilder tree_;
    CNfParameter *signalUpdate_ = nullptr, *restoreState_ = nullptr;  // owned by the tree
    std::vector<std::string> backupPaths_;                            // by callbackIndex
    CNfTcpServer server_;
    CNfPbDownloadLogs logs_{process_};
    CNfPbRemoteBackup backup_{process_, server_, calls_};
    CNfPbUserSaveConfig userSave_{process_, backup_};
    CSimpleThread thread_{"CNfPbRecovery::thread", this};  // tries the port until it is free
};
