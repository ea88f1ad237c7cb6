#include "nftcp/protocol/NfTcpBackupRequest.h"

#include "newframeworklib/wire/NfItems.h"

void DecodeBackupRequest(std::span<const uint8_t> payload, CNfTcpBackupRequest& request) {
    enum : int { kCommandTag = 1, kArgumentTag, kTextTag };
    CSerialize in;
    for (in.Parse(payload.data(), static_cast<int>(payload.size())); in.HasItem(); in.Next()) {
        NfTakeItem(in, kCommandTag, request.command);
        NfTakeItem(in, kArgumentTag, request.argument);
        NfTakeItem(in, kTextTag, request.text);
    }
}
