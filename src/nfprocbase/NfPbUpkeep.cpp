#include "nfprocbase/NfPbUpkeep.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfprocbase/NfPbProcess.h"
#include "nftcp/server/NfTcpServer.h"
#include "nftcpweb/NfHttp.h"

namespace {

void AddSecrets(const CNfBuilder& tree, BackupSecrets& secrets) {
    for (int i = 0; i < tree.GetParameterCount(); ++i) {
        const CNfParameter* const parameter = tree.GetParameter(i);
        const NfSecret secret = parameter ? NfGetSecret(*parameter) : NfSecret::None;
        if (secret != NfSecret::None) secrets.push_back({parameter->key, secret});
    }
}

}  // namespace

CNfPbUpkeep::CNfPbUpkeep(const CNfPbProcess& process, CNfTcpServer& server, const CNfPbUpkeepCalls& calls,
                         CNfPbDevUpload::Setup devUpload)
    : process_(process),
      startUs_(platform::MonotonicUs()),
      backup_(process, server, calls),
      updater_(process, server, calls),
      devUpload_(process, std::move(devUpload)) {}

void CNfPbUpkeep::DeclareBackup(CNfBuilder& tree) {
    tree.SetGroupTitle(MakeTitle("Backup and Restore|Backup"), "nfpb_backup");
    backup_.GetStore().sources.providers = {&logs_, &consoles_};
    backup_.Init(tree);
    userSave_.Init(tree, CNfPbUserSaveConfig::GetUserMedia());
    takesBackups_ = true;
}

CNfParameter* CNfPbUpkeep::DeclareUpdate(CNfBuilder& tree, const CNfPbRemoteUpdater::Options& options) {
    tree.SetGroupTitle(MakeTitle("Software Update|Update"), "nfpb_update");
    return updater_.Init(tree, options);
}

void CNfPbUpkeep::DeclareNetwork(CNfBuilder& tree) {
    tree.SetGroupTitle(MakeTitle("IP Configuration|IP Config|IP"), "net_main");
    networks_.emplace_back("net_main", GetPrimaryFriendlyName).Init(tree);
    if (!process_.hostInfo.audioAdapter.empty()) {
        tree.SetGroupTitle(MakeTitle("Sonaplex IP Configuration|Sonaplex IP|Sx IP"), "net_sx");
        const auto getAdapter = [] {
            const auto adapter = SelectAoipAdapter();
            return adapter ? adapter->friendlyName : "";
        };
        networks_.emplace_back("net_sx", getAdapter).Init(tree);
    }
    ChooseAudioNetwork();
    backup_.GetStore().sources.getIpConfig = [this] {
        std::string text;
        for (const CNfPbNetConfig& network : networks_) text += network.GetConfigText();
        return text;
    };
    backup_.applyIpConfig = [this](const std::string& text) {
        for (CNfPbNetConfig& network : networks_) network.ApplyConfigText(text);
    };
}

void CNfPbUpkeep::Start(CNfBuilder& tree, CNfBuilder& configTree, CNfHttp* http) {
    for (const CNfBuilder* const each : {&tree, &configTree}) {
        AddSecrets(*each, backup_.GetStore().sources.secrets);
    }
    devUploadPage_.Enter(http, devUpload_);
    udp_.Start();
}

void CNfPbUpkeep::RefreshNetworks() {
    (void)EnsureAdapterListLoaded();  // finds the main one when it comes up late
    for (CNfPbNetConfig& network : networks_) network.Refresh();
    ChooseAudioNetwork();
}

void CNfPbUpkeep::ChooseAudioNetwork() {
    const bool isWanted =
        !networks_.empty() && (networks_.back().GetAddress() != 0 || !ReadSonaplexMacSetting().empty());
    if (isWanted) hasAudioNetwork_ = true;
}

void CNfPbUpkeep::OnSlowTick() {
    if (takesBackups_) autoBackup_.AutoBackupTick((platform::MonotonicUs() - startUs_) / 1'000'000);
}

void CNfPbUpkeep::Stop() {
    udp_.Stop();
    updater_.Stop();
    backup_.Stop();
    userSave_.Stop();
    logs_.Shutdown();
}
