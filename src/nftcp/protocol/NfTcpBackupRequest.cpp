#include "nftcp/protocol/NfTcpBackupRequest.h"

#include "newframeworklib/wire/NfItems.h"
#include "nftcp/protocol/NfTcpLink.h"
#include "nftcp/protocol/NfTcpProtocol.h"

namespace {
enum : int { kCommandTag = 1, kArgumentTag, kTextTag };
}

SimpleComm::CPackage EncodeBackupRequest(const CNfTcpBackupRequest& request) {
    CSerialize out;
    out.AddInt32(kCommandTag, request.command);
    out.AddInt32(kArgumentTag, request.argument);
    out.AddString(kTextTag, request.text);
    return NfTcpPackage(eNfTcp_Backup, out);
}

void DecodeBackupRequest(std::span<const uint8_t> payload, CNfTcpBackupRequest& request) {
    CSerialize in;
    for (in.Parse(payload.data(), static_cast<int>(payload.size())); in.HasItem(); in.Next()) {
        NfTakeItem(in, kCommandTag, request.command);
        NfTakeItem(in, kArgumentTag, request.argument);
        NfTakeItem(in, kTextTag, request.text);
    }
}
