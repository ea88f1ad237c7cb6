#include "nfprocbase/backup/NfPbBackupStore.h"

#include <set>
#include <utility>

#include "nfcommonlib/archive/ZipWriter.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/backup/FileExchange.h"
#include "platform/files/File.h"

namespace {

constexpr char kLabelName[] = "auto_backup_label.tmp", kPasswordsName[] = "passwords.tmp",
               kIpConfigName[] = "ip_config.tmp";
constexpr size_t kFirstArchiveBytes = 4 << 20;

bool Add(const ZipHandle& zip, const BackupFile& file) {
    return ZipWriterAdd(zip, file.name, std::as_bytes(std::span(file.content))) == ZipResult::Ok;
}

std::string ContentOf(const BackupFiles& files, const char* name) {
    const BackupFile* const file = FindBackupFile(files, name);
    return file ? file->content : "";
}

}  // namespace

BackupKind CNfPbBackupStore::KindOf(const std::string& name) const {
    return GetBackupKind(name, process_.uniqueName);
}

// An I/O preset has the addresses of the streams.
bool CNfPbBackupStore::MayHoldPasswords(const std::string& name) const {
    const BackupKind kind = KindOf(name);
    return kind == BackupKind::Settings || kind == BackupKind::Preset;
}

// --- Backup ----------------------------------------------------------------------------------------------------------

std::optional<std::string> CNfPbBackupStore::CreateBackup(const std::string& label, const std::string& passPhrase) {
    const std::scoped_lock lock(lock_);
    calls_.saveState();
    const ZipHandle zip = ZipWriterOpen(ZipMemory{kFirstArchiveBytes});
    for (const BackupFile& file : CollectFiles(passPhrase)) {
        if (!Add(zip, file)) return std::nullopt;
    }
    for (CNfPbRemoteBackup_ExternalZipData* const provider : sources.providers) provider->AddTo(zip);
    std::span<const uint8_t> bytes;
    if (!label.empty() && !Add(zip, {kLabelName, label})) return std::nullopt;
    if (ZipWriterGetMemory(zip, bytes) != ZipResult::Ok) return std::nullopt;
    return std::string(bytes.begin(), bytes.end());
}

BackupFiles CNfPbBackupStore::CollectFiles(const std::string& passPhrase) const {
    BackupFiles files;
    CBackupPasswords passwords(sources.secrets);
    for (const std::string& name : ListBackupNames(process_.homeFolder, process_.uniqueName)) {
        auto content = calls_.getUnsavedText(name);
        if (!content) content = platform::ReadWholeFile(process_.homeFolder + name, kMaxBackupEntryBytes);
        if (!content) {
            process_.log->Log(kLogWarning, "Backup: %s cannot be read and is left out", name.c_str());
            continue;
        }
        files.push_back({name, std::move(*content)});
        if (MayHoldPasswords(name)) passwords.TakeFrom(files.back());
    }
    if (sources.getFrontPanelSettings) {
        int number = 0;
        for (std::string& text : sources.getFrontPanelSettings()) {
            files.push_back({FormatString("frontpanel%i.tmp", number++), std::move(text)});
        }
    }
    if (sources.getIpConfig) files.push_back({kIpConfigName, sources.getIpConfig()});
    if (const auto sealed = passPhrase.empty() ? std::nullopt : passwords.Seal(passPhrase)) {
        files.push_back({kPasswordsName, *sealed});
    }
    return files;
}

// --- Restore ---------------------------------------------------------------------------------------------------------

std::optional<BackupFiles> CNfPbBackupStore::Unpack(std::string_view archive, Outcome& outcome) const {
    auto files = UnpackBackup(archive, process_.uniqueName, outcome.text);
    outcome.isGood = files.has_value();
    if (files) {
        outcome.label = ContentOf(*files, kLabelName);
        outcome.ipConfig = ContentOf(*files, kIpConfigName);
    } else {
        process_.log->Log(kLogWarning, "Backup refused: %s",
                          outcome.text == "Corrupt File" ? "CRC Error" : outcome.text.c_str());
    }
    return files;
}

CNfPbBackupStore::Outcome CNfPbBackupStore::CheckBackup(std::string_view archive) const {
    Outcome outcome;
    Unpack(archive, outcome);
    return outcome;
}

CNfPbBackupStore::Outcome CNfPbBackupStore::ReadBackup(std::string_view archive, const RestoreOptions& options) {
    Outcome outcome;
    auto files = Unpack(archive, outcome);
    if (!files) return outcome;

    const std::scoped_lock lock(lock_);
    calls_.saveState();  // the present passwords, and what "restore_old" is to keep
    calls_.holdSaving(true);
    outcome.text = FillInPasswords(*files, options.passPhrase);
    std::erase_if(*files, [this](const BackupFile& file) { return KindOf(file.name) == BackupKind::Other; });
    std::vector<std::string> namesToRemove;
    for (const std::string& name : ListBackupNames(process_.homeFolder, process_.uniqueName)) {
        const bool isOther = KindOf(name) == BackupKind::Access && !FindBackupFile(*files, name);
        if (isOther && options.removesOtherAccessFiles) namesToRemove.push_back(name);
    }

    if (!ExchangeFiles(process_.homeFolder, *files, namesToRemove)) {
        process_.log->Log(kLogError, "Restore failed: the disk refuses. The settings stay as they were");
        calls_.holdSaving(isRestored_);
        return {.text = "Error writing file"};
    }
    isRestored_ = true;
    process_.log->Log(kLogNotice, "Backup restored, %zu files. %s", files->size(), outcome.text.c_str());
    return outcome;
}

// Those of the backup where the phrase opens them, else the present ones. Its files hold none, unless somebody has
// written his own into them. Gives a remark for the operator.
std::string CNfPbBackupStore::FillInPasswords(BackupFiles& files, const std::string& passPhrase) const {
    CBackupPasswords passwords(sources.secrets), foreign(sources.secrets);
    for (BackupFile& file : files) {
        if (!MayHoldPasswords(file.name)) continue;
        foreign.TakeFrom(file);
        BackupFile present{file.name, platform::ReadWholeFile(process_.homeFolder + file.name).value_or("")};
        passwords.TakeFrom(present);
    }
    const BackupFile* const sealed = FindBackupFile(files, kPasswordsName);
    const bool isOpened = sealed && !passPhrase.empty() && passwords.Unseal(sealed->content, passPhrase);
    std::set<std::string> withoutLogin;
    for (BackupFile& file : files) {
        if (!MayHoldPasswords(file.name)) continue;
        passwords.GiveTo(file);
        passwords.ListMissingLogins(file, withoutLogin);
    }
    std::string remark;
    if (sealed && !isOpened) {
        remark =
            passPhrase.empty() ? "Passwords not restored: no pass phrase" : "Passwords not restored: wrong pass phrase";
    }
    const char* start = remark.empty() ? "Login missing: " : ". Login missing: ";
    for (const std::string& address : withoutLogin) remark += std::exchange(start, ", ") + address;
    return remark;
}
