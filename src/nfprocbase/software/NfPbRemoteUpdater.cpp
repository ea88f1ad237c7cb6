#include "nfprocbase/software/NfPbRemoteUpdater.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfPbProcess.h"
#include "nfprocbase/NfProcBaseHooks.h"
#include "nfprocbase/software/NfPbFirmwareUpdater.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "platform/files/File.h"
#include "platform/system/SystemControl.h"
#include "platform/text/ErrorNumbers.h"
#include "update/Package.h"

namespace {

constexpr char kPlaceholderKey[] = "placeholder_remote_update_upload";
constexpr int kFreezeLimitMs = 120000;
constexpr uint32_t kIdleMs = 1000;

}  // namespace

bool CheckUpdateFile(const std::string& path, std::string& error, CNfObjectMgr& tree, const CNfParameter* placeholder) {
    if (!placeholder) placeholder = tree.FindParameterByName(kPlaceholderKey);
    if (!placeholder) {
        error = "Remote update placeholder missing";
        return false;
    }
    const CNfProductInfo& product = tree.GetProductInfo();
    const std::string options = placeholder->GetOptionText();
    const std::string expected = update::GetExpectedDescription(
        product.identityName.empty() ? product.productName.GetLongestText() : product.identityName, options);
    return update::CheckDescription(path, expected, error) &&
           (HasOption(options, "no_integ_chk") || update::CheckIdentity(path, expected, error));
}

CNfParameter* CNfPbRemoteUpdater::Init(CNfBuilder& tree, const Options& options) {
    options_ = options;
    tree_ = &tree;
    auto placeholder = NfMakeParameter(NfLabel(kPlaceholderKey, "Upload Software"));
    placeholder->optionText = "type=" + options.type + " wildcard=*.pak";
    placeholder->userMask = 0;
    placeholder_ = tree.AddParameter(std::move(placeholder));
    status_ = tree.AddParameter(NfMakeParameter(NfLabel("update_status", "")));
    NfRow running = NfLabel("update_running", "Update Running", NfFlag::ReadOnly);
    running.type = nfint;
    running.clear = NfFlag::Visible;
    running_ = tree.AddParameter(NfMakeParameter(running));
    files_.AddCallback(this);
    thread_.SetFreezeLimits(kFreezeLimitMs, kFreezeLimitMs);
    thread_.Start();
    return running_;
}

void CNfPbRemoteUpdater::Stop() {
    files_.RemoveCallback(this);
    thread_.Stop();
}

// --- The receive thread ----------------------------------------------------------------------------------------------

bool CNfPbRemoteUpdater::WantsFile(const CNfTcpIncomingFile& file) {
    if (file.kind != kNfTcpUpdateFileKind) return false;
    if (file.link->GetAccessLevel() != 0) return Refuse("Access denied");
    return (file.totalBytes > 0 && static_cast<size_t>(file.totalBytes) <= update::kMaxFileBytes) ||
           Refuse("File too large");
}

bool CNfPbRemoteUpdater::OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) {
    if (file.kind != kNfTcpUpdateFileKind) return false;
    if (status == NfTcpFileStatus::Failed) Refuse("Upload Failed");
    State idle = State::Idle;
    if (status == NfTcpFileStatus::Complete && state_.compare_exchange_strong(idle, State::Taking)) {
        received_ = std::move(file.data);
        state_ = State::Received;
        thread_.Wake();
    }
    return true;
}

bool CNfPbRemoteUpdater::Refuse(const std::string& reason) {
    process_.log->Log(kLogWarning, "Software update: %s", reason.c_str());
    Show(reason);
    return false;
}

void CNfPbRemoteUpdater::Show(const std::string& text) {
    std::string title = text;
    SearchReplace(title, "%", "%%");
    status_->SetTitle(nullptr, MakeTitle(title.c_str()));
}

// --- The updater's thread --------------------------------------------------------------------------------------------

void CNfPbRemoteUpdater::ThreadProc(CSimpleThread& thread) {
    const std::string path = process_.homeFolder + "update/received.pak";
    (void)platform::DeleteFile(path);  // of the update that has brought this program
    while (thread.WaitForStop(kIdleMs)) {
        if (state_ != State::Received) continue;
        const std::string failure = Update(path);
        if (!thread.IsRunning() || state_ == State::HandedOver) return;  // somebody else still needs the file
        (void)platform::DeleteFile(path);
        if (failure.empty()) return;
        running_->SetValue(nullptr, 0);
        state_ = State::Idle;
        Refuse(failure);
    }
}

std::string CNfPbRemoteUpdater::Update(const std::string& path) {
    Show("Checking Software|Checking");
    const std::vector<uint8_t> file = std::move(received_);
    std::string error;
    if (!update::StoreIfSigned({reinterpret_cast<const char*>(file.data()), file.size()}, options_.keyPath, path,
                               error) ||
        !CheckUpdateFile(path, error, *tree_, placeholder_)) {
        return error;
    }
    process_.log->Log(kLogNotice, "Software update: the package is good and is being installed");
    Show("Installing Software|Installing");
    running_->SetValue(nullptr, 1);
    calls_.saveState();
    calls_.forgetStartTimes();
    if (!(options_.updatesFirmware ? InstallFirmware(path) : InstallSoftware(path))) {
        return platform::LastError() == platform::kErrorAccessDenied ? "Not available" : "Update failed";
    }
    calls_.restart();
    return "";
}

bool CNfPbRemoteUpdater::InstallSoftware(const std::string& path) {
    if (calls_.handUpdateToWatchdog()) {
        state_ = State::HandedOver;
        return true;
    }
    if (!platform::InstallUpdate(path, [this] { return thread_.IsRunning(); })) return false;
    process_.hooks->StopForUpdate();
    return true;
}

// A card that was written to, well or badly, has to be started anew.
bool CNfPbRemoteUpdater::InstallFirmware(const std::string& path) {
    constexpr uint32_t kPollMs = 50;
    CNfPbRemoteUpdater_Firmware firmware(*status_);
    process_.hooks->StopForUpdate();
    if (!firmware.Start(path)) Refuse("Update failed");
    while (thread_.WaitForStop(kPollMs) && !firmware.Poll()) {
    }
    return true;
}
