#include "nftcp/protocol/files/NfTcpFile.h"

#include "newframeworklib/wire/NfItems.h"
#include "nfcommonlib/data/encodings/Crc32Skip.h"
#include "nftcp/protocol/NfTcpProtocol.h"

bool CNfTcpFileCallbackManager::IsWanted(const CNfTcpIncomingFile& file) {
    bool isWanted = false;
    callbacks_.ForEach([&](CNfTcpFile_Callback* callback) { isWanted = isWanted || callback->WantsFile(file); });
    return isWanted;
}

void CNfTcpFileCallbackManager::NotifyReceived(CNfTcpIncomingFile& file, NfTcpFileStatus status) {
    bool isClaimed = false;
    callbacks_.ForEach(
        [&](CNfTcpFile_Callback* callback) { isClaimed = isClaimed || callback->OnFileReceived(file, status); });
}

SimpleComm::CPackage CNfTcpFile::BuildAck(Ack ack) {
    CSerialize run;
    run.AddInt32(kReceivedTag, ack.bytesReceived);
    run.AddInt32(kIdTag, ack.id);
    return NfTcpPackage(eNfTcp_FileAck, run);
}

std::optional<CNfTcpFile::Ack> CNfTcpFile::ParseAck(const SimpleComm::CPackage& package) {
    Ack ack;
    const bool isSound = NfForEachItem(package.GetPayload(), [&ack](const CSerialize& in) {
        NfTakeItem(in, kReceivedTag, ack.bytesReceived);
        NfTakeItem(in, kIdTag, ack.id);
        return true;
    });
    return isSound ? std::optional(ack) : std::nullopt;
}

uint32_t CNfTcpFile::CrcOf(std::span<const uint8_t> data) {
    return Crc32Skip(data.data(), static_cast<int>(data.size()), 0, 0);
}
