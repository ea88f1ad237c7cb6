#include "nfguipages/services/update/VoDivUploader.h"

#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/tree/base/NfProductInfo.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/dialogs/FilePicker.h"
#include "nfguilib/dialogs/GlMessageBox.h"
#include "nftcp/protocol/NfTcpBackupRequest.h"
#include "update/Package.h"
#include "update/Signature.h"

namespace nfgui {
namespace {

std::unique_ptr<CNfParameter> MakeButton(const CNfParameter& placeholder, CNfParameter& uploading) {
    CNfParameterAutoGrayList whileUploading;
    whileUploading.AddCondition(NfGray::NotEqual, &uploading, 0);
    return MakeStandInButton(placeholder, "do_upload", MakeTitle("Upload Software|Upload\nSoftware|Upload SW|Upload"),
                             whileUploading);
}

}  // namespace

CVoDivUploader::CVoDivUploader(const ServiceSite& site, const CNfParameter& placeholder)
    : site_(site),
      options_(placeholder.GetOptionText()),
      uploading_(MakeBusyState("uploading", "Uploading")),
      button_(MakeButton(placeholder, *uploading_)),
      watch_(
          [this](CNfParameter&, int kind) {
              if (kind == NfKind::Command) SelectAndUpload();
          },
          "CVoDivUploader"),
      upload_(site.link, [this](NfTcpFileStatus status, const CStringAbbr& text) {
          button_->SetTitle(nullptr, text);
          uploading_->SetValue(nullptr, status == NfTcpFileStatus::InProgress);
      }) {
    watch_.Watch(button_.get());
}

void CVoDivUploader::SelectAndUpload() {
    const Watched self(this);
    const std::string pattern = HasOption(options_, "wildcard") ? GetOptionString(options_, "wildcard") : "*.pak";
    const CFilePicker picker{.title = "Select software update to load",
                             .defaultExtension = GetExtensionPart(pattern, 1),
                             .filter = "Software Update;" + pattern,
                             .owner = &site_.window};
    const std::string path = picker.Pick();
    std::string reason;
    if (!self || path.empty() || StartUpload(path, reason)) return;
    GlMessageBox(reason, "Software Update Error", kBoxOk | kBoxWarning, &site_.window);
}

bool CVoDivUploader::StartUpload(const std::string& path, std::string& reason) {
    const CNfProductInfo& product = site_.tree.GetProductInfo();
    const std::string name = product.identityName.empty() ? product.productName.Get(0) : product.identityName;
    const bool isStarted = CheckFileToSend(path, 1, update::kMaxFileBytes, reason) &&
                           update::CheckDescription(path, update::GetExpectedDescription(name, options_), reason) &&
                           upload_.Start(path, kNfTcpUpdateFileKind, reason);
    if (isStarted) uploading_->SetValue(nullptr, 1);
    return isStarted;
}

}  // namespace nfgui
