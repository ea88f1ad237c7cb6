#include "nftcp/protocol/files/NfTcpFileSend.h"

#include <algorithm>

#include "nfcommonlib/data/encodings/Serialize.h"
#include "nftcp/protocol/NfTcpProtocol.h"
#include "platform/files/File.h"

namespace {

constexpr uint64_t kMaxFileBytes = 0x7FFFFFFF;

// Null when the data is there, else the reason.
const char* LoadData(CNfTcpOutgoingFile& file) {
    if (file.source == CNfTcpOutgoingFile::Source::Memory) {
        const bool isSound = !file.data.empty() && file.data.size() <= kMaxFileBytes;
        return isSound ? nullptr : "NfTcpFileSend memory source improperly allocated";
    }
    if (file.source != CNfTcpOutgoingFile::Source::Disk) return "NfTcpFileSend unknown source type";
    platform::CFile disk;
    if (!disk.Open(file.path, platform::CFile::Mode::Read)) return "Unable to open file";
    if (disk.GetSize() > kMaxFileBytes) return "Out of memory";
    file.data.resize(static_cast<size_t>(disk.GetSize()));
    return disk.Read(file.data) == static_cast<int64_t>(file.data.size()) ? nullptr : "Unable to read file";
}

void Report(const CNfTcpOutgoingFile& file, NfTcpFileStatus status) {
    if (file.callback) file.callback->OnSendProgress(file, status);
}

}  // namespace

int CNfTcpFileSend::GetBlockBytes(int linkRate, int roundTripMs) {
    constexpr int kSmallest = 4096, kLocalLimit = 16384, kLargest = 262144, kLocalRoundTripMs = 20;
    int limit = kLocalLimit;
    for (int ms = roundTripMs; ms > kLocalRoundTripMs && limit < kLargest; ms /= 2) limit *= 2;
    return std::clamp(linkRate / 2, kSmallest, limit);
}

bool CNfTcpFileSend::SendFile(CNfTcpOutgoingFile outgoing, std::string& error) {
    if (const char* const failure = LoadData(outgoing)) {
        error = failure;
        return false;
    }
    const auto file = std::make_shared<CNfTcpOutgoingFile>(std::move(outgoing));
    {
        const CGrabSimpleMutex guard(&lock_, "SendFile");
        if (files_.size() >= kMaxTransfers) {
            error = "Too many files under way";
            return false;
        }
        file->id = ++lastId_;
        file->bytesSent = 0;
        files_[file->id] = file;
    }
    CSerialize header;
    header.AddInt32(kKindTag, file->kind);
    header.AddInt32(kSizeTag, static_cast<int>(file->data.size()));
    header.AddInt32(kIdTag, file->id);
    header.AddInt32(kUserValue1Tag, file->userValue1);
    header.AddInt32(kUserValue2Tag, file->userValue2);
    header.AddInt32(kCrcTag, static_cast<int>(CrcOf(file->data)));
    header.AddString(kDescriptionTag, file->description);
    header.AddString(kSecondTextTag, "");
    if (link_.SendPackage(NfTcpPackage(eNfTcp_FileHeader, header))) return true;
    Forget(file->id);
    error = "No Connection";
    return false;
}

bool CNfTcpFileSend::HandlePackage(CNfTcpClientInterface&, const SimpleComm::CPackage& package, bool& error,
                                   std::string& errorText) {
    if (package.type != eNfTcp_FileAck) return false;
    const std::optional<Ack> ack = ParseAck(package);
    error = !ack || !Continue(*ack);
    if (error) errorText = "CNfTcpFileSend error sending file";
    return false;
}

bool CNfTcpFileSend::Continue(Ack ack) {
    const std::shared_ptr<CNfTcpOutgoingFile> file = Find(ack.id);
    if (!file) return true;
    const bool isInStep = ack.bytesReceived == file->bytesSent;
    const bool isComplete = isInStep && file->bytesSent == static_cast<int>(file->data.size());
    if (isInStep && !isComplete && SendBlock(*file)) {
        Report(*file, NfTcpFileStatus::InProgress);
        return true;
    }
    Forget(file->id);
    Report(*file, isComplete ? NfTcpFileStatus::Complete : NfTcpFileStatus::Failed);
    return isComplete;
}

bool CNfTcpFileSend::SendBlock(CNfTcpOutgoingFile& file) {
    const int bytes = std::min(GetBlockBytes(link_.GetLinkRate(), link_.GetRoundTripMs()),
                               static_cast<int>(file.data.size()) - file.bytesSent);
    CSerialize block;
    block.AddInt32(kIdTag, file.id);
    block.AddInt32(kSizeTag, bytes);
    block.AddInt32(kOffsetTag, file.bytesSent);
    block.AddBinary(kBlockTag, file.data.data() + file.bytesSent, bytes);
    file.bytesSent += bytes;
    return link_.SendPackage(NfTcpPackage(eNfTcp_FileData, block));
}

std::shared_ptr<CNfTcpOutgoingFile> CNfTcpFileSend::Find(int id) {
    const CGrabSimpleMutex guard(&lock_, "Find");
    const auto found = files_.find(id);
    return found != files_.end() ? found->second : nullptr;
}

void CNfTcpFileSend::Forget(int id) {
    const CGrabSimpleMutex guard(&lock_, "Forget");
    files_.erase(id);
}

void CNfTcpFileSend::OnLinkClosed(CNfTcpClientInterface&) {
    const CGrabSimpleMutex guard(&lock_, "OnLinkClosed");
    files_.clear();
}
