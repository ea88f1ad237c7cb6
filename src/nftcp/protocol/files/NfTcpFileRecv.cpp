#include "nftcp/protocol/files/NfTcpFileRecv.h"

#include "newframeworklib/NfLog.h"
#include "newframeworklib/wire/NfItems.h"
#include "nftcp/protocol/NfTcpProtocol.h"

bool CNfTcpFileRecv::HandlePackage(CNfTcpClientInterface& link, const SimpleComm::CPackage& package, bool& error,
                                   std::string& errorText) {
    switch (package.type) {
        case eNfTcp_FileHeader:
            error = !OnHeader(link, package);
            break;
        case eNfTcp_FileData:
            error = !OnBlock(package);
            break;
        case eNfTcp_FileAck:  // the sender has seen it
            break;
        default:
            return false;
    }
    if (error) errorText = "CNfTcpFileRecv error accepting upload";
    return true;
}

bool CNfTcpFileRecv::OnHeader(CNfTcpClientInterface& link, const SimpleComm::CPackage& package) {
    CNfTcpIncomingFile file;
    file.link = &link;
    const bool isSound = NfForEachItem(package.GetPayload(), [&file](const CSerialize& in) {
        NfTakeItem(in, kKindTag, file.kind);
        NfTakeItem(in, kSizeTag, file.totalBytes);
        NfTakeItem(in, kIdTag, file.id);
        NfTakeItem(in, kUserValue1Tag, file.userValue1);
        NfTakeItem(in, kUserValue2Tag, file.userValue2);
        NfTakeItem(in, kCrcTag, file.crc);
        NfTakeItem(in, kDescriptionTag, file.description);
        NfTakeItem(in, kSecondTextTag, file.secondText);
        return true;
    });
    if (!isSound) return false;
    const int id = file.id;
    if (file.totalBytes < 0 || files_.size() >= kMaxTransfers || files_.contains(id) || !callbacks_.IsWanted(file)) {
        link.SendPackage(BuildAck({id, kRefused}));
        return false;
    }
    return Acknowledge(files_[id] = std::move(file));
}

bool CNfTcpFileRecv::OnBlock(const SimpleComm::CPackage& package) {
    int id = 0, bytes = -1;
    std::span<const uint8_t> block;
    const bool isSound = NfForEachItem(package.GetPayload(), [&](const CSerialize& in) {
        NfTakeItem(in, kIdTag, id);
        NfTakeItem(in, kSizeTag, bytes);
        if (IsBlob(in, kBlockTag)) block = in.GetBlob();
        return true;
    });
    const auto found = files_.find(id);
    if (!isSound || found == files_.end() || bytes != static_cast<int>(block.size())) return false;
    CNfTcpIncomingFile& file = found->second;
    if (bytes > file.totalBytes - static_cast<int>(file.data.size())) return false;
    file.data.insert(file.data.end(), block.begin(), block.end());
    return Acknowledge(file);
}

// Also ends the transfer when the file is whole, as an empty one is with its header. The sender is not told of a wrong
// CRC: the only "no" that it understands ends the link. It takes the file for delivered, so whoever wanted it here has
// to tell the operator.
bool CNfTcpFileRecv::Acknowledge(CNfTcpIncomingFile& file) {
    const int id = file.id, received = static_cast<int>(file.data.size());
    if (!file.link->SendPackage(BuildAck({id, received}))) return false;
    if (received == file.totalBytes) {
        const bool isIntact = CrcOf(file.data) == file.crc;
        if (!isIntact) NfLog(kLogWarning, "A file arrived damaged over the remote link and is not used");
        callbacks_.NotifyReceived(file, isIntact ? NfTcpFileStatus::Complete : NfTcpFileStatus::Failed);
        files_.erase(id);
    } else if (received > 0) {
        callbacks_.NotifyReceived(file, NfTcpFileStatus::InProgress);
    }
    return true;
}
