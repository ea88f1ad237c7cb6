#include "nfprocbase/recovery/NfPbRecovery.h"

#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/net/IpWhitelist.h"
#include "nfcommonlib/system/files/FileVersion.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/backup/NfPbAutoBackup.h"
#include "nfprocbase/life/Commands.h"
#include "platform/files/File.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kRetryMs = 1000, kFrontPanelReloadMs = 1000, kRestartDelayMs = 1000;
constexpr int kPackages = 6, kPackagesInColumn = 3, kBackupsInColumn = 4;
// The appliance's watchdog knows its recovery programs by these numbers.
constexpr int kFirstInstallNumber = 1000, kFirstResetNumber = 1010;

// The section is the product's choice.
std::string FindStoredValue(CVirtualPreset_file& file, const std::string& key) {
    for (int i = 0; i < file.GetSectionCount(); ++i) {
        if (const auto* const item = file.GetSection(i)->FindItem(key.c_str())) {
            return CVirtualPreset_item::GetValueText(item);
        }
    }
    return "";
}

CStringAbbr Join(const CStringAbbr& first, const char* variants) {
    const CStringAbbr second = MakeTitle(variants);
    return CStringAbbr::StringAbbrCat(first, &second, " ");
}

// Titles are formats.
std::string AsTitle(std::string text) {
    SearchReplace(text, "%", "%%");
    return text;
}

}  // namespace

CNfPbRecovery::~CNfPbRecovery() {
    thread_.Stop();
    server_.Shutdown();
    backup_.Stop();
    userSave_.Stop();
    tree_.Destroy();
}

void CNfPbRecovery::EnterRecoveryMode(CNfProductInfo product) {
    product.productName = Join(product.productName, "Recovery Mode|Recovery|Recov");
    tree_.SetProductInfo(product);
    const CStringAbbr title = MakeTitle("Recovery Mode|Recovery", "recovery");
    tree_.SetContext({.instanceTitle = title, .coreTitle = title, .instance = 0, .core = 0});

    DeclareMainPage();
    tree_.SetGroupTitle(MakeTitle("Download Backup|Download\nBackup|Backup|Bkp"), "download_backup");
    backup_.GetStore().sources.providers = {&logs_};
    backup_.Init(tree_);
    tree_.FindParameterInCurrentCore("restore_ip_config")->Set(NfFlag::Visible, false);  // nobody applies it here
    userSave_.Init(tree_, CNfPbUserSaveConfig::GetUserMedia());
    tree_.SetGroupTitle(MakeTitle("Revert Software|Revert\nSoftware|Revert"), "revert_software");
    DeclarePackages("install", "Install version ", kFirstInstallNumber);
    tree_.SetGroupTitle(MakeTitle("Factory Reset|Factory\nReset|Fact Reset|Fact\nReset|F. Reset"), "factory_reset");
    DeclarePackages("factory", "Factory Reset - ", kFirstResetNumber);
    tree_.SetGroupTitle(MakeTitle("Restore Backup|Restore\nBackup|Restore Bkp|Rest Bkp|Rest\nBkp"), "restore_backup");
    DeclareBackups();
    process_.hooks->OnRecoveryTree(tree_);
    tree_.Finalize();
    if (process_.setup->remotePort != 0) thread_.Start();
}

// --- Pages -----------------------------------------------------------------------------------------------------------

void CNfPbRecovery::DeclareMainPage() {
    tree_.SetGroupTitle(MakeTitle("Recovery Mode|Recovery"), "recovery_options");
    signalUpdate_ = tree_.AddParameter(NfMakeParameter({.key = "placeholder_remoteupdater_signal_update",
                                                        .title = "Signal Remote Update",
                                                        .control = nftoggle,
                                                        .max = INT32_MAX,
                                                        .set = NfFlag::NoLoad | NfFlag::NoSave,
                                                        .clear = NfFlag::Visible}));
    CStringAbbr product = process_.setup->productName;
    product.AppendToAll(" " + process_.setup->version);
    auto trouble = NfMakeParameter(NfLabel("recovery_help1", ""));
    trouble->title = Join(product, "is having trouble starting.|has a problem.");
    tree_.AddParameter(std::move(trouble));
    tree_.AddParameter(NfMakeParameter(
        NfLabel("recovery_help2",
                "Please select a recovery option above.|Select a recovery option above.|Select a recovery option.")));
    AddCommand("exit", MakeTitle("Cancel recovery"), NfPbCommand::CancelRecovery, false);
}

void CNfPbRecovery::DeclarePackages(const char* keyStart, const char* titleStart, int firstNumber) {
    for (int i = 0; i < kPackages; ++i) {
        CGetFileVersion package;
        if (!package.Load(process_.setup->recoveryFolder + FormatString("updater/recovery%i.pak", i))) continue;
        const std::string version = package.GetString("ProductVersion");
        if (version.empty()) continue;
        AddCommand(keyStart + std::to_string(i), MakeTitle((titleStart + AsTitle(version)).c_str()),
                   NfPbCommand::ChoosePackage, (i + 1) % kPackagesInColumn == 0)
            .callbackIndex = firstNumber + i;
    }
}

void CNfPbRecovery::DeclareBackups() {
    const std::string folder = CNfPbAutoBackup::GetFolder(process_);
    std::vector<std::string> names;
    for (const platform::FileInfo& file : platform::ListFolder(folder)) {
        if (WildcardMatchNoCase("*.zip", file.name)) names.push_back(file.name);
    }
    SortStringList(names, true);
    for (size_t i = 0; i < names.size(); ++i) {
        const std::string path = folder + names[i];
        const auto backup =
            backup_.GetStore().CheckBackup(platform::ReadWholeFile(path, kMaxBackupEntryBytes).value_or(""));
        if (!backup.isGood) continue;
        std::string date = AsTitle(StripExtension(names[i]));
        SearchReplace(date, "_", " ");
        CStringAbbr title;
        for (const char* const joint : {" - ", "\n"}) title.Add(date + joint + "Up-time: " + AsTitle(backup.label));
        AddCommand("restore" + std::to_string(i), title, NfPbCommand::RestoreBackup, (i + 1) % kBackupsInColumn == 0)
            .callbackIndex = static_cast<int32_t>(backupPaths_.size());
        backupPaths_.push_back(path);
    }
    restoreState_ = tree_.AddParameter(NfMakeParameter(NfLabel("restore_state", "")));
}

CNfParameter& CNfPbRecovery::AddCommand(const std::string& key, const CStringAbbr& title, int id, bool endsColumn) {
    auto command = NfMakeParameter({.key = key.c_str(), .control = nfcommand, .type = nfnodata, .id = id}, this);
    command->title = title;
    command->Set(NfFlag::BreakAfter, endsColumn);
    return *tree_.AddParameter(std::move(command));
}

// --- The server ------------------------------------------------------------------------------------------------------

CNfTcpServerInitStruct CNfPbRecovery::ReadServerSettings() {
    const CNfProcBaseInitStruct& setup = *process_.setup;
    CVirtualPreset_file file;
    file.ConstructFromPath(process_.GetFilePath(setup.settingsCategory + ".ini").c_str());
    file.Load();
    std::vector<IpAddressAndMask> whitelist;
    for (int i = 0; i < setup.httpWhitelistSize; ++i) {
        whitelist.push_back(IpWhitelistEntryFromText(FindStoredValue(file, FormatString("http_whitelist_%i", i))));
    }
    GetIpWhitelist().SetEntries(whitelist);  // of the debug consoles

    const std::string askLocal =
        ReadProfileString(process_.GetConfigOptionsPath(), process_.GetConfigOptionsSection(), "remote_ask_local", "0");
    CNfTcpServerInitStruct settings;
    settings.passwords = {NfReadSavedPassword(FindStoredValue(file, "security_password")).value_or("")};
    settings.blankPasswordAllowed = false;
    settings.trustLocalConnections = true;
    settings.asksLocalForPassword = askLocal != "0";
    settings.objectMgr = &tree_;
    settings.basePort = setup.remotePort;  // not the stored one: it may be what is wrong
    settings.portCount = 1;
    return settings;
}

void CNfPbRecovery::ThreadProc(CSimpleThread& thread) {
    const CNfTcpServerInitStruct settings = ReadServerSettings();
    process_.log->Log(kLogInfo, "PBI: InitTcpServer");
    while (!server_.Init(settings)) {
        if (!thread.WaitForStop(kRetryMs)) return;
    }
    process_.log->Log(kLogInfo, "Remote port: %i", server_.GetPort());
}

// --- Commands --------------------------------------------------------------------------------------------------------

void CNfPbRecovery::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind != NfKind::Command) return;
    calls_.forgetStartTimes();
    const int32_t index = parameter->callbackIndex;
    if (parameter->callbackId == NfPbCommand::ChoosePackage) {
        signalUpdate_->SetValue(nullptr, index);  // the front panel passes it on to the watchdog
    } else if (parameter->callbackId == NfPbCommand::RestoreBackup) {
        backup_.Post([this, index] { RestoreBackupFile(backupPaths_[static_cast<size_t>(index)]); });
    } else {
        calls_.restart();
    }
}

void CNfPbRecovery::RestoreBackupFile(const std::string& path) {
    const auto outcome = backup_.GetStore().ReadBackup(platform::ReadWholeFile(path, kMaxBackupEntryBytes).value_or(""),
                                                       {.removesOtherAccessFiles = true});
    restoreState_->SetTitle(this, GetRestoreTitle(outcome));
    (void)server_.ReloadFrontPanel(kFrontPanelReloadMs);  // there may be none
    platform::SleepMs(kRestartDelayMs);                   // the answer is on its way
    calls_.restart();
}
