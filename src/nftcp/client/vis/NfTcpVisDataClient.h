#pragma once

#include <memory>
#include <optional>
#include <span>

#include "nftcp/protocol/NfTcpLink.h"
#include "nftcp/protocol/vis/NfTcpVisCommon.h"
#include "nftcp/protocol/vis/NfTcpVisDataCodec.h"

// A data stream of the mirrored tree. It is subscribed to at the engine while it has clients.
class CNfTcpVisDataClient : public CNfVisData {
public:
    CNfTcpVisDataClient(const CNfTcpVisDataCommon::Description& description, int number, CNfTcpClientInterface& link);

    // Receive thread. A damaged frame is not stored; false when its changes of the metadata are, since all later frames
    // build on them.
    [[nodiscard]] bool HandleCommand(int command, Bytes run);

private:
    struct Frame {
        uint32_t tag = 0;
        std::optional<Bytes> metadata, changedMetadata, removedMetadata, data;
    };

    void OnClientRegistered(CNfVisDataClient*) override;
    void OnClientUnregistered(CNfVisDataClient*) override;
    bool ReadFrameItem(const CSerialize& in, Frame& frame);
    bool ChooseCodec(Bytes description);
    bool ApplyChanges(const Frame& frame);
    void StoreFrame(const Frame& frame);

    const int number_;
    CNfTcpClientInterface& link_;
    CNfVisDataCodecConfig codecConfig_;
    std::unique_ptr<CNfTcpVisDataCodec> codec_;
};
