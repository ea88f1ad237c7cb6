#include "nfguipages/services/files/VoDivFileTransfer.h"

#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguipages/base/VoDivFileTransferCallback.h"
#include "nfguipages/services/StandIns.h"

namespace nfgui {
namespace {

CNfFileTransferDescriptor ReadRequest(const CNfParameter& placeholder) {
    const std::string options = placeholder.GetOptionText();
    const bool isUpload = EqualNoCase(GetOptionString(options, "dir"), "up");
    return {.direction = isUpload ? CNfFileTransferDescriptor::Upload : CNfFileTransferDescriptor::Download,
            .title = placeholder.GetTitle(),
            .filters = SplitString(GetOptionString(options, "wc"), '|'),
            .extension = GetOptionString(options, "dx"),
            .kb = GetOptionInt(options, "kb", 0),
            .binary = GetOptionInt(options, "bi", 0)};
}

}  // namespace

CVoDivFileTransfer::CVoDivFileTransfer(CNfFileTransfer& service, CVoDivFileTransferCallback& files,
                                       const CNfParameter& placeholder, int windowNumber)
    : service_(service),
      files_(files),
      id_(GetOptionString(placeholder.GetOptionText(), "id")),
      request_(ReadRequest(placeholder)),
      button_(MakeStandInButton(placeholder, id_ + "_execute", request_.title.first)),
      watch_(
          [this](CNfParameter&, int kind) {
              if (kind != NfKind::Command) return;
              request_.direction == CNfFileTransferDescriptor::Upload ? Upload() : Download();
          },
          "CVoDivFileTransfer") {
    watch_.Watch(button_.get());
    Register(windowNumber);
}

CVoDivFileTransfer::~CVoDivFileTransfer() = default;

// Two windows bear the same number when one was closed between their openings; the later takes the next free one.
void CVoDivFileTransfer::Register(int windowNumber) {
    for (int number = windowNumber;; ++number) {
        const std::string name = "gui" + (number > 0 ? std::to_string(number) : "") + "_" + id_;
        answers_ = std::make_unique<CGuiFileWatch>(name, [this](const auto&, const auto& job) { DeliverFile(job); });
        if (answers_->Watch(service_)) return;
    }
}

std::string CVoDivFileTransfer::GetClientName() const {
    std::string name;
    answers_->GetClientName(name);
    return name;
}

void CVoDivFileTransfer::Upload() {
    const Watched self(this);
    CNfFileTransferJob job{.id = id_};
    if (!files_.OnFileToSend(CNfFileTransferDescriptor(request_), job) || !self) return;
    if (!service_.SendFile(id_, job)) DebugPrintLine("%s could not be sent", job.fileName.c_str());
}

void CVoDivFileTransfer::Download() {
    CNfFileTransferJob job{.id = id_, .extra = request_.title.first.GetIdentifier()};
    if (service_.RequestFile(id_, job, answers_.get(), "")) ++awaitedFiles_;
}

void CVoDivFileTransfer::DeliverFile(const CNfFileTransferJob& job) {
    if (awaitedFiles_ == 0) return;
    --awaitedFiles_;
    files_.OnFileReceived(CNfFileTransferDescriptor(request_), job);
}

}  // namespace nfgui
