#include "aoip/channels/base/SdpTransfer.h"

#include "aoip/wire/Sdp.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/text/TextCodec.h"

namespace aoip {

void CSxSdpButton::Declare(const CChannelPage& page, std::string name, int direction, const char* titles) {
    constexpr int kLargestUploadKiB = 16;
    name_ = std::move(name);
    service_ = page.GetTree().GetFileTransfer();
    std::unique_ptr<CNfParameter> button = service_->CreateRequestParameter(
        this, {direction, MakeTitle(titles), {"SDP file;*.sdp", "Text file;*.txt"}, "sdp", kLargestUploadKiB});
    button->helpId = direction == CNfFileTransferDescriptor::Upload ? "sx_sdp_upload" : "sx_sdp_download";
    button->isOpenText = NamesOnlyGroups;
    page.Add(std::move(button));
}

void CSxSdpButton::Detach() {
    if (service_) service_->RemoveClient(this);
    service_ = nullptr;
}

void CSxSDP_RecvNf::Init(const CChannelPage& page, const std::string& name,
                         std::function<void(const std::string&)> onUpload) {
    onUpload_ = std::move(onUpload);
    Declare(page, "sxsdp_recvnf_" + name, CNfFileTransferDescriptor::Upload, "Upload AES67 SDP|Upload SDP|U/l SDP");
}

void CSxSDP_RecvNf::DeliverFile(const std::string& /*name*/, CNfFileTransferJob& job) {
    const std::string bytes(job.data.begin(), job.data.end());
    const std::string text = platform::TextFromOutside(platform::DropByteOrderMark(bytes));
    DebugPrintf("CSxSDP_RecvNf received uploaded SDP:\n%s\n", text.c_str());
    onUpload_(kSdpPrefix + job.fileName + "\r\n" + text);
}

void CSxSDP_SendNf::Init(const CChannelPage& page, const std::string& name, std::function<File()> write) {
    write_ = std::move(write);
    Declare(page, "sxsdp_sendnf_" + name, CNfFileTransferDescriptor::Download,
            "Download AES67 SDP|Download SDP|D/l SDP");
}

bool CSxSDP_SendNf::ProvideFile(CNfFileTransferJob& job) {
    const File file = write_();
    const std::string bytes = platform::Utf8FromText(file.text);
    job.fileName = file.name;
    job.data.assign(bytes.begin(), bytes.end());
    return true;
}

}  // namespace aoip
