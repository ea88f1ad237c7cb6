#pragma once

#include <deque>
#include <functional>
#include <map>
#include <string>

#include "newframeworklib/params/NfParameterCallback.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/backup/NfPbBackupStore.h"
#include "nftcp/protocol/files/NfTcpFile.h"

class CNfBuilder;
class CNfTcpServer;

CStringAbbr GetRestoreTitle(const CNfPbBackupStore::Outcome& outcome);  // what a page says about it

// Backup and restore as an administrator reaches them: over the remote link, or at the front panel with a removable
// medium. The work is done on a thread of its own, since a backup waits for an answer of the front panel's link.
class CNfPbRemoteBackup final : private CNfParameterCallback,
                                private CNfTcpPackageHandler,
                                private CNfTcpFile_Callback,
                                private CSimpleThreadHandler {
public:
    CNfPbRemoteBackup(const CNfPbProcess& process, CNfTcpServer& server, const CNfPbUpkeepCalls& calls);
    ~CNfPbRemoteBackup() override { Stop(); }

    // Declares its parameters on the present page. The server has not started yet, and stops before this object goes.
    void Init(CNfBuilder& tree);
    void Stop();

    // Set before the server starts; each may stay empty. They run on the backup's thread.
    std::function<void()> onSaveToMedium, onRestoreFromMedium;
    std::function<void(const std::string& text)> applyIpConfig;

    // --- Any thread --------------------------------------------------------------------------------------------------
    CNfPbBackupStore& GetStore() { return store_; }
    bool Post(std::function<void()> job);  // for the backup's thread; false when too many wait
    void ShowStatus(const std::string& text);

    // --- The backup's thread -----------------------------------------------------------------------------------------
    std::optional<std::string> CreateBackup();  // with the operator's pass phrase
    // Restarts the engine when it worked. The call hears the outcome before that.
    void Restore(std::string_view archive, const std::function<void(const CNfPbBackupStore::Outcome&)>& tell = {});

private:
    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "CNfPbRemoteBackup"; }
    bool HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;
    void OnLinkClosed(CNfTcpClientInterface& link) override;
    bool WantsFile(const CNfTcpIncomingFile& file) override;
    bool OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) override;
    void ThreadProc(CSimpleThread& thread) override;
    std::function<void()> TakeJob();  // empty when none waits

    // A job knows its client by a ticket, since the link may end meanwhile.
    int Remember(CNfTcpClientInterface& link);
    void Answer(int ticket, const std::function<void(CNfTcpClientInterface&)>& send);
    void SendBackup(int ticket);

    CNfTcpServer& server_;
    const CNfPbUpkeepCalls& calls_;
    CNfPbBackupStore store_;
    CNfParameter *status_ = nullptr, *passPhrase_ = nullptr, *restoresIpConfig_ = nullptr;  // owned by the tree

    CSimpleMutex lock_{"CNfPbRemoteBackup::lock"};  // held while a client is answered; the link's threads wait for it
    std::deque<std::function<void()>> jobs_;
    std::map<int, CNfTcpClientInterface*> links_;  // by ticket
    int lastTicket_ = 0;
    CSimpleThread thread_{"CNfPbRemoteBackup::thread", this};
};
