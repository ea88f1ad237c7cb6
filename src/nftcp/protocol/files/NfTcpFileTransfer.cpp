#include "nftcp/protocol/files/NfTcpFileTransfer.h"

#include <algorithm>

#include "newframeworklib/NfLog.h"
#include "newframeworklib/params/NfRights.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcp/protocol/NfTcpProtocol.h"

namespace {

enum : int { kFileNameTag = 1, kAskedClientTag, kAnswerNameTag, kActionTag, kExtraTag };

constexpr int kMaxUploadBytes = 64 << 20, kMaxDownloadBytes = 256 << 20;

// A value of the description, which has no way to escape a double quote.
std::string Quoted(std::string text) {
    std::ranges::replace(text, '"', '\'');
    return '"' + text + '"';
}

std::string ReceiverOf(const CNfTcpIncomingFile& file) {
    return GetOptionString(file.description, "rq");
}

}  // namespace

bool CNfTcpFileTransfer::Init() {
    link_.AddPackageHandler(this);
    link_.AddFileCallback(this);
    return true;
}

void CNfTcpFileTransfer::Shutdown() {
    link_.RemoveFileCallback(this);
    link_.RemovePackageHandler(this);
}

void CNfTcpFileTransfer::GetClientName(std::string& name) {
    name = FormatString("NfTcpFileTransfer_%p", static_cast<void*>(this));
}

bool CNfTcpFileTransfer::SendRequestToPeer(const std::string& name, CNfFileTransferJob& job,
                                           const std::string& answerName) {
    CSerialize request;
    request.AddString(kFileNameTag, job.fileName);
    request.AddString(kAskedClientTag, name);
    request.AddString(kActionTag, job.action);
    request.AddString(kAnswerNameTag, answerName);
    request.AddString(kExtraTag, job.extra);
    return link_.SendPackage(NfTcpPackage(eNfTcp_FileTransfer, request));
}

bool CNfTcpFileTransfer::SendFileToPeer(const std::string& name, CNfFileTransferJob& job) {
    CNfTcpOutgoingFile file;
    file.kind = kFileKind;
    file.description =
        "fn=" + Quoted(job.fileName) + " id=" + Quoted(job.id) + " rq=" + Quoted(name) + " av=" + Quoted(job.action);
    file.data = job.data;
    std::string error;
    return link_.SendFile(std::move(file), error);
}

bool CNfTcpFileTransfer::PeerMayUse(const std::string& clientName) {
    if (tree_.IsMirror()) return true;
    const CNfParameter* const button = tree_.FindParameterByName(GetRequestKey(clientName).c_str());
    if (!button || button->MayChange(link_.GetAccessLevel())) return true;
    NfLog(kLogWarning, "File transfer: access level %i may not use %s", link_.GetAccessLevel(), button->key.c_str());
    return false;
}

bool CNfTcpFileTransfer::HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool&,
                                       std::string&) {
    if (package.type != eNfTcp_FileTransfer) return false;
    CNfFileTransferJob job;
    std::string answerName;
    const bool isSound = NfForEachItem(package.GetPayload(), [&](const CSerialize& in) {
        NfTakeItem(in, kFileNameTag, job.fileName);
        NfTakeItem(in, kAskedClientTag, job.id);
        NfTakeItem(in, kAnswerNameTag, answerName);
        NfTakeItem(in, kActionTag, job.action);
        NfTakeItem(in, kExtraTag, job.extra);
        return true;
    });
    if (isSound && !job.id.empty() && PeerMayUse(job.id)) {
        tree_.GetFileTransfer()->ServePeerRequest(job, *this, answerName);
    }
    return false;
}

// A refusal at the header ends the link. So what is a little too large still comes in, and is refused then.
int CNfTcpFileTransfer::GetLargestFile(const std::string& receiver) {
    constexpr int kLittleKb = 1024;
    if (tree_.IsMirror()) return kMaxDownloadBytes;
    const CNfParameter* const button = tree_.FindParameterByName(GetRequestKey(receiver).c_str());
    const int limitKb = button ? GetOptionInt(button->optionText, "kb", 0) : kLittleKb;
    return limitKb == 0 ? kMaxUploadBytes : std::clamp(limitKb, kLittleKb, kMaxUploadBytes / 1024) * 1024;
}

bool CNfTcpFileTransfer::WantsFile(const CNfTcpIncomingFile& file) {
    return IsOwn(file) && file.totalBytes <= GetLargestFile(ReceiverOf(file)) && PeerMayUse(ReceiverOf(file));
}

bool CNfTcpFileTransfer::OnFileReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) {
    if (!IsOwn(file) || status != NfTcpFileStatus::Complete) return false;
    const CNfParameter* const button = tree_.FindParameterByName(GetRequestKey(ReceiverOf(file)).c_str());
    if (button && !NfMayChoose(*button, {file.data.begin(), file.data.end()}, link_.GetAccessLevel())) {
        NfLog(kLogWarning, "File transfer: access level %i may not choose what the file for %s names",
              link_.GetAccessLevel(), button->key.c_str());
        return true;
    }
    CNfFileTransferJob job{.id = GetOptionString(file.description, "id"),
                           .fileName = GetOptionString(file.description, "fn"),
                           .action = GetOptionString(file.description, "av"),
                           .data = std::move(file.data)};
    tree_.GetFileTransfer()->AcceptPeerFile(ReceiverOf(file), job, tree_.IsMirror());
    return true;
}
