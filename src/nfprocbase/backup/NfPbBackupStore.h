#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "nfprocbase/backup/BackupPasswords.h"
#include "nfprocbase/life/NfPbUpkeepCalls.h"

struct CNfPbProcess;

// The configuration as one ZIP archive, and back. Any thread; one backup or restore at a time.
class CNfPbBackupStore {
public:
    struct Sources {  // set before the first use
        // For recovery mode, which has no tree that could tell.
        BackupSecrets secrets = {{"security_password*", NfSecret::Password}, {"ftp_password", NfSecret::Password},
                                 {"snmp_community_*", NfSecret::Word},       {"snmp_trapcomm_*", NfSecret::Word},
                                 {"strm_recv_url*", NfSecret::Login},        {"read_md_url*", NfSecret::Login}};
        std::vector<CNfPbRemoteBackup_ExternalZipData*> providers;
        std::function<std::vector<std::string>()> getFrontPanelSettings;  // may be empty, like the next
        std::function<std::string()> getIpConfig;
    };

    struct RestoreOptions {
        std::string passPhrase;
        bool removesOtherAccessFiles = false;
    };
    struct Outcome {
        bool isGood = false;
        std::string text;  // why not; or a remark
        std::string label, ipConfig;
    };

    CNfPbBackupStore(const CNfPbProcess& process, const CNfPbUpkeepCalls& calls) : process_(process), calls_(calls) {}

    // Without a pass phrase it holds no passwords.
    std::optional<std::string> CreateBackup(const std::string& label, const std::string& passPhrase);

    Outcome CheckBackup(std::string_view archive) const;
    // After a good one nothing is saved any more, and the caller restarts. Any other has changed nothing.
    Outcome ReadBackup(std::string_view archive, const RestoreOptions& options);

    Sources sources;

private:
    BackupFiles CollectFiles(const std::string& passPhrase) const;
    std::optional<BackupFiles> Unpack(std::string_view archive, Outcome& outcome) const;
    std::string FillInPasswords(BackupFiles& files, const std::string& passPhrase) const;
    BackupKind KindOf(const std::string& name) const;
    bool MayHoldPasswords(const std::string& name) const;

    const CNfPbProcess& process_;
    const CNfPbUpkeepCalls& calls_;
    std::mutex lock_;
    bool isRestored_ = false;
};
