#pragma once

#include <atomic>
#include <cstdint>
#include <string>
#include <vector>

#include "nfcommonlib/threads/SimpleThread.h"
#include "nfprocbase/life/NfPbUpkeepCalls.h"
#include "nftcp/protocol/files/NfTcpFile.h"
#include "update/Signature.h"

class CNfBuilder;
class CNfObjectMgr;
class CNfParameter;
struct CNfPbProcess;

// Whether a package, whose signature is good, is this product's updater. Without a placeholder it is looked up.
[[nodiscard]] bool CheckUpdateFile(const std::string& path, std::string& error, CNfObjectMgr& tree,
                                   const CNfParameter* placeholder);

// Takes a software package from an administrator's remote GUI, checks it and has it installed. The station stays on the
// air until the new software is in place, and also when the package fails.
class CNfPbRemoteUpdater final : private CNfTcpFile_Callback, private CSimpleThreadHandler {
public:
    struct Options {
        std::string type = "Updater";
        std::string keyPath = update::GetInstalledKeyPath();
        bool updatesFirmware = false;  // idle: packages write to a card instead, and tell how far they are
    };

    CNfPbRemoteUpdater(const CNfPbProcess& process, CNfTcpFileCallbackManager& files, const CNfPbUpkeepCalls& calls)
        : process_(process), files_(files), calls_(calls) {}
    ~CNfPbRemoteUpdater() override { Stop(); }

    // Declares its parameters on the present page. The one that it gives is not 0 while an update runs.
    CNfParameter* Init(CNfBuilder& tree, const Options& options);
    void Stop();

private:
    bool WantsFile(const CNfTcpIncomingFile& file) override;
    bool OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) override;
    void ThreadProc(CSimpleThread& thread) override;

    std::string Update(const std::string& path);  // gives the reason of a failure
    bool InstallSoftware(const std::string& path);
    bool InstallFirmware(const std::string& path);
    bool Refuse(const std::string& reason);
    void Show(const std::string& text);

    const CNfPbProcess& process_;
    CNfTcpFileCallbackManager& files_;
    const CNfPbUpkeepCalls& calls_;
    Options options_;
    CNfBuilder* tree_ = nullptr;
    CNfParameter *placeholder_ = nullptr, *status_ = nullptr, *running_ = nullptr;  // owned by the tree

    enum class State { Idle, Taking, Received, HandedOver };
    std::atomic<State> state_{State::Idle};
    std::vector<uint8_t> received_;  // the receive thread's while Taking, then the updater's
    CSimpleThread thread_{"CNfPbRemoteUpdater::thread", this};
};
