#include "nfguipages/services/files/VoDivRemoteBackup.h"

#include <array>
#include <utility>

#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "platform/files/File.h"
#include "platform/files/FileRights.h"
#include "platform/threads/Clock.h"

namespace nfgui {
namespace {

// The engine's own limit. It ends the link when it is offered more.
constexpr int32_t kLargestArchiveBytes = 64 << 20;
constexpr std::array<uint8_t, 2> kZipSignature = {'P', 'K'};

constexpr char kBackupTitles[] =
    "Backup (Download) Configuration Zip|Backup (Download) Config Zip|Backup Configuration Zip|Backup Config Zip|"
    "Backup Cfg Zip|Backup\nConfig|Backup Cfg|Bkp Cfg";
constexpr char kRestoreTitles[] =
    "Restore (Upload) Configuration Zip|Restore (Upload) Config Zip|Restore Configuration Zip|Restore Config Zip|"
    "Restore Cfg Zip|Restore\nConfig|Restore Cfg|Rest Cfg";

std::string ProposeFileName(const CNfProductInfo& product) {
    const platform::SystemTime now = platform::LocalTimeNow();
    return MakeSafeFileName(product.productName.Get(0)) + " " + MakeSafeFileName(product.hostName) +
           FormatString(" configuration %04i-%02i-%02i_%02i%02i.zip", now.year, now.month, now.day, now.hour,
                        now.minute);
}

bool BeginsAsZip(const std::string& path) {
    platform::CFile file;
    std::array<uint8_t, kZipSignature.size()> start{};
    return file.Open(path, platform::CFile::Mode::Read) && file.Read(start) > 0 && start == kZipSignature;
}

// An archive holds passwords, so only its owner may read it, also where it replaces a file that others could.
bool WritePrivately(const std::string& path, const std::vector<uint8_t>& archive) {
    const std::string aside = path + ".part";
    (void)platform::DeleteFile(aside);
    const bool isWritten = platform::MakePrivateFile(aside) &&
                           platform::WriteWholeFile(aside, std::string(archive.begin(), archive.end())) &&
                           platform::RenameFile(aside, path, true);
    if (!isWritten) (void)platform::DeleteFile(aside);
    return isWritten;
}

CStringAbbr DescribeRestoreResult(const CNfTcpBackupRequest& answer) {
    if (answer.text.empty()) {
        return MakeTitle(answer.argument == 1 ? "Applying Configuration|Applying Config|Applying"
                                              : "File Rejected|Rejected");
    }
    CStringAbbr title;
    title = answer.text;
    title.SearchReplace("%", "%%");
    return title;
}

}  // namespace

CVoDivRemoteBackup::CVoDivRemoteBackup(const ServiceSite& site)
    : site_(site),
      uploading_(MakeBusyState("uploading", "Uploading")),
      downloading_(MakeBusyState("downloading", "Downloading")),
      watch_(
          [this](CNfParameter& button, int kind) {
              if (kind == NfKind::Command) &button == backupButton_.get() ? Backup() : Restore();
          },
          "CVoDivRemoteBackup"),
      upload_(site.link, [this](NfTcpFileStatus status, const CStringAbbr& text) {
          ShowStatus(text);
          if (status == NfTcpFileStatus::Failed) uploading_->SetValue(nullptr, 0);
      }) {
    site.link.AddPackageHandler(this);
    site.link.AddFileCallback(this);
}

CVoDivRemoteBackup::~CVoDivRemoteBackup() {
    site_.link.RemoveFileCallback(this);
    site_.link.RemovePackageHandler(this);
}

CNfParameter* CVoDivRemoteBackup::MakeItem(int item, const CNfParameter& placeholder) {
    if (item == kStatusLine) {
        if (!statusLine_) statusLine_ = MakeStandInLabel(placeholder, "rb_status", {});
        return statusLine_.get();
    }
    if (item == kBackupButton) return MakeButton(backupButton_, placeholder, "do_download", kBackupTitles);
    return item == kRestoreButton ? MakeButton(restoreButton_, placeholder, "do_upload", kRestoreTitles) : nullptr;
}

CNfParameter* CVoDivRemoteBackup::MakeButton(std::unique_ptr<CNfParameter>& button, const CNfParameter& placeholder,
                                             const char* key, const char* titles) {
    if (button) return button.get();
    CNfParameterAutoGrayList whileBusy;
    whileBusy.AddCondition(NfGray::NotEqual, uploading_.get(), 0);
    whileBusy.AddCondition(NfGray::NotEqual, downloading_.get(), 0);
    button = MakeStandInButton(placeholder, key, MakeTitle(titles), whileBusy);
    watch_.Watch(button.get());
    return button.get();
}

void CVoDivRemoteBackup::ShowStatus(const CStringAbbr& text) {
    if (statusLine_) statusLine_->SetTitle(nullptr, text);
}

std::string CVoDivRemoteBackup::PickArchive(CFilePicker::Mode mode, const char* title,
                                            const std::string& proposal) const {
    return CFilePicker{.mode = mode,
                       .title = title,
                       .defaultExtension = "zip",
                       .initialPath = proposal,
                       .filter = site_.tree.GetProductInfo().productName.Get(0) + " configuration (zip);*.zip",
                       .owner = &site_.window}
        .Pick();
}

// --- Backup ----------------------------------------------------------------------------------------------------------

void CVoDivRemoteBackup::Backup() {
    const Watched self(this);
    ShowStatus({});
    const std::string path = PickArchive(CFilePicker::Mode::Save, "Select destination file for Backup",
                                         ProposeFileName(site_.tree.GetProductInfo()));
    if (self && !path.empty()) RequestBackup(path);
}

void CVoDivRemoteBackup::RequestBackup(const std::string& destinationPath) {
    destinationPath_ = destinationPath;
    downloading_->SetValue(nullptr, 1);
    if (!site_.link.SendPackage(EncodeBackupRequest({CNfTcpBackupRequest::kStartBackup}))) {
        EndBackup("Error creating backup|Error");
    }
}

void CVoDivRemoteBackup::OnArchive(const std::vector<uint8_t>& archive) {
    if (destinationPath_.empty()) return;
    EndBackup(WritePrivately(destinationPath_, archive) ? "Receive Complete|Recv Complete|Recv OK"
                                                        : "Error Writing File|Error Writing");
}

void CVoDivRemoteBackup::EndBackup(const char* statusText) {
    destinationPath_.clear();
    ShowStatus(MakeTitle(statusText));
    downloading_->SetValue(nullptr, 0);
}

// --- Restore ---------------------------------------------------------------------------------------------------------

void CVoDivRemoteBackup::Restore() {
    const Watched self(this);
    ShowStatus({});
    const std::string path = PickArchive(CFilePicker::Mode::Open, "Select source file for Restore", "");
    if (!self || path.empty()) return;

    const std::string question = GetFileNamePart(path) +
                                 "\n\nAre you sure you want to upload and\napply this configuration file?\n\n"
                                 "The engine then restarts: it is silent for some seconds,\n"
                                 "and this connection ends. Reconnect afterwards.";
    if (GlMessageBox(question, "Restore Configuration", kBoxYesNo, &site_.window) != kResultYes || !self) return;
    std::string reason;
    if (!SendRestoreFile(path, reason)) GlMessageBox(reason, "Upload Error", kBoxOk | kBoxWarning, &site_.window);
}

bool CVoDivRemoteBackup::SendRestoreFile(const std::string& path, std::string& reason) {
    if (!CheckFileToSend(path, kZipSignature.size(), kLargestArchiveBytes, reason)) return false;
    if (!BeginsAsZip(path)) {
        reason = "File is corrupt or invalid";
        return false;
    }
    uploading_->SetValue(nullptr, 1);  // before an answer can come
    const bool isStarted = upload_.Start(path, NfTcpBackup::kFileKind, reason);
    if (!isStarted) uploading_->SetValue(nullptr, 0);
    return isStarted;
}

// --- What the engine sends -------------------------------------------------------------------------------------------

void CVoDivRemoteBackup::OnAnswer(const CNfTcpBackupRequest& answer) {
    if (answer.command == NfTcpBackup::kPreparing) {
        ShowStatus(MakeTitle("Preparing Data|Preparing|Prep"));
    } else if (answer.command == NfTcpBackup::kBackupFailed) {
        EndBackup("Error creating backup|Error");
    } else if (answer.command == NfTcpBackup::kRestoreResult) {
        ShowStatus(DescribeRestoreResult(answer));
        uploading_->SetValue(nullptr, 0);
    }
}

bool CVoDivRemoteBackup::HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool&,
                                       std::string&) {
    if (package.type != eNfTcp_Backup) return false;
    CNfTcpBackupRequest answer;
    DecodeBackupRequest(package.GetPayload(), answer);
    const bool isAwaited = (answer.command == NfTcpBackup::kRestoreResult ? uploading_ : downloading_)->GetValue() != 0;
    if (isAwaited) relay_.PostTask([this, answer] { OnAnswer(answer); });
    return isAwaited;
}

// Also one that a window since closed has asked for: a refusal would end the link.
bool CVoDivRemoteBackup::WantsFile(const CNfTcpIncomingFile& file) {
    return file.kind == NfTcpBackup::kFileKind && file.totalBytes <= kLargestArchiveBytes;
}

bool CVoDivRemoteBackup::OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) {
    if (file.kind != NfTcpBackup::kFileKind || downloading_->GetValue() == 0) return false;
    if (status == NfTcpFileStatus::InProgress) {
        const CStringAbbr text = MakeProgressTitle({"Receiving", "Recv", "Rc"}, file.data.size(), file.totalBytes);
        relay_.PostTask([this, text] { ShowStatus(text); });
    } else if (status == NfTcpFileStatus::Complete) {
        relay_.PostTask([this] {
            if (!destinationPath_.empty()) ShowStatus(MakeTitle("Writing File|Writing"));
        });
        relay_.PostTask([this, archive = std::move(file.data)] { OnArchive(archive); });
    } else {
        relay_.PostTask([this] { EndBackup("Receive Failed|Recv Failed|Recv Fail"); });
    }
    return true;
}

}  // namespace nfgui
