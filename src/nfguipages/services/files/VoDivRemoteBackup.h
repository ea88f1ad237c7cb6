#pragma once

#include <memory>
#include <string>
#include <vector>

#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/messages/Watched.h"
#include "nfguipages/base/GuiWatch.h"
#include "nfguipages/services/StandIns.h"
#include "nfguipages/services/files/FileUpload.h"

struct CNfTcpBackupRequest;

namespace nfgui {

// Fetches the engine's configuration as a ZIP archive onto this computer, and sends one back: two buttons and a status
// line. Every window of a connection has one, and takes only the answers that it waits for. GUI thread.
class CVoDivRemoteBackup : public CWatchable, private CNfTcpPackageHandler, private CNfTcpFile_Callback {
public:
    enum Item { kBackupButton, kRestoreButton, kStatusLine };

    explicit CVoDivRemoteBackup(const ServiceSite& site);
    ~CVoDivRemoteBackup() override;

    // What is shown in place of that placeholder; null for another number. Each item is made once.
    CNfParameter* MakeItem(int item, const CNfParameter& placeholder);

    void RequestBackup(const std::string& destinationPath);
    [[nodiscard]] bool SendRestoreFile(const std::string& path, std::string& reason);

private:
    CNfParameter* MakeButton(std::unique_ptr<CNfParameter>& button, const CNfParameter& placeholder, const char* key,
                             const char* titles);
    void Backup();
    void Restore();
    std::string PickArchive(CFilePicker::Mode mode, const char* title, const std::string& proposal) const;
    void OnAnswer(const CNfTcpBackupRequest& answer);
    void OnArchive(const std::vector<uint8_t>& archive);
    void EndBackup(const char* statusText);
    void ShowStatus(const CStringAbbr& text);

    // On the link's receive thread.
    bool HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                       std::string& errorText) override;
    bool WantsFile(const CNfTcpIncomingFile& file) override;
    bool OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) override;

    const ServiceSite site_;
    const std::unique_ptr<CNfParameter> uploading_, downloading_;  // the receive thread reads these two
    std::unique_ptr<CNfParameter> backupButton_, restoreButton_, statusLine_;
    std::string destinationPath_;  // for one archive
    CGuiParameterWatch watch_;
    CFileUpload upload_;
    CGuiRelay relay_;
};

}  // namespace nfgui
