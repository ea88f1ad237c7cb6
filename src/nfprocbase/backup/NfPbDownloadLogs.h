#pragma once

#include <cstdint>
#include <string>

#include "newframeworklib/holdings/NfFileTransfer.h"
#include "nfprocbase/backup/BackupArchive.h"

class CNfBuilder;
struct CNfPbProcess;

// The newest logs and crash records, as a download of the remote GUI and as a part of every backup.
class CNfPbDownloadLogs final : public CNfPbRemoteBackup_ExternalZipData, private CNfFileTransfer_Client {
public:
    explicit CNfPbDownloadLogs(const CNfPbProcess& process) : process_(process) {}

    void Init(CNfBuilder& tree);  // declares the button, where the product offers one
    void Shutdown();              // before the tree goes

    bool AddTo(const ZipHandle& archive) override;

private:
    void GetClientName(std::string& name) override { name = "NfPbDownloadLogs"; }
    bool ProvideFile(CNfFileTransferJob& job) override;

    bool AddLogs(const ZipHandle& archive, const std::string& prefix, uint64_t maxBytes) const;

    const CNfPbProcess& process_;
    CNfBuilder* tree_ = nullptr;
};

// What the debug consoles showed last, as "logs/console_dump/NAME.txt" in a backup.
class CNfPbRemoteBackup_Consoles final : public CNfPbRemoteBackup_ExternalZipData {
public:
    bool AddTo(const ZipHandle& archive) override;
};
