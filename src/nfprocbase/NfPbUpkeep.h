#pragma once

#include <atomic>
#include <functional>
#include <list>
#include <string>

#include "nfprocbase/backup/NfPbAutoBackup.h"
#include "nfprocbase/backup/NfPbDownloadLogs.h"
#include "nfprocbase/backup/NfPbRemoteBackup.h"
#include "nfprocbase/backup/NfPbUserSaveConfig.h"
#include "nfprocbase/network/NfPbNetConfig.h"
#include "nfprocbase/network/NfUDP.h"
#include "nfprocbase/software/NfPbDevUpload.h"
#include "nfprocbase/software/NfPbRemoteUpdater.h"

class CNfHttp;

// The blocks by which a unit is looked after from far away: backups, logs, software, addresses, commands of scripts.
// Made before the engine's tree is declared, and gone after it.
class CNfPbUpkeep {
public:
    CNfPbUpkeep(const CNfPbProcess& process, CNfTcpServer& server, const CNfPbUpkeepCalls& calls,
                CNfPbDevUpload::Setup devUpload);

    // --- For the product, while it declares its tree. The first three make pages of their own ------------------------
    void DeclareBackup(CNfBuilder& tree);  // automatic backups begin with it
    CNfParameter* DeclareUpdate(CNfBuilder& tree, const CNfPbRemoteUpdater::Options& options);  // not 0 while one runs
    void DeclareNetwork(CNfBuilder& tree);
    void DeclareLogDownload(CNfBuilder& tree) { logs_.Init(tree); }
    [[nodiscard]] bool DeclareUdpPort(CNfBuilder& tree) { return udp_.Init(tree); }  // false when it is taken

    // After DeclareNetwork: the adapter for audio over IP. A second one takes it over from the main one as soon as it
    // has an address, or at once when the settings name it, and keeps it.
    CNfPbNetConfig& GetAudioNetwork() { return hasAudioNetwork_ ? networks_.back() : networks_.front(); }

    // --- For the host ------------------------------------------------------------------------------------------------
    void Start(CNfBuilder& tree, CNfBuilder& configTree, CNfHttp* http);  // both trees are complete
    void RefreshNetworks();                                               // every two seconds
    void OnSlowTick();                                                    // while settings are being saved
    void RequestStop() { udp_.StopRequest(); }
    void Stop();  // the remote server has stopped

private:
    void ChooseAudioNetwork();

    const CNfPbProcess& process_;
    const int64_t startUs_;
    bool takesBackups_ = false;
    std::list<CNfPbNetConfig> networks_;
    std::atomic<bool> hasAudioNetwork_{false};
    CNfPbDownloadLogs logs_{process_};
    CNfPbRemoteBackup_Consoles consoles_;
    CNfPbRemoteBackup backup_;
    CNfPbUserSaveConfig userSave_{process_, backup_};
    CNfPbAutoBackup autoBackup_{process_, backup_.GetStore()};
    CNfPbRemoteUpdater updater_;
    CNfPbDevUpload devUpload_;
    CNfHttpRegistration devUploadPage_;
    CNfUDP udp_;
};
