#pragma once

#include <functional>

#include "aoip/channels/SxSendChannelNf.h"
#include "aoip/idle/RivermaxManager.h"

namespace aoip {

// Idle: no program has such an adapter. A sender that hands its packets to a Rivermax adapter in place of sockets,
// chunk by chunk. Its stream is made from the channel's SDP, anew whenever that changes, and flows only while PTP is
// locked.
class CMellanoxSend final : public CSxSend {
public:
    CMellanoxSend(CRivermaxManager& manager, std::function<std::string()> getSdp);

    void Stop() override;
    bool OpenSockets(uint32_t interfaceIp, std::string& errorText) override;
    void ReopenSocket(bool force) override;
    void Maintenance() override;

private:
    struct Wish {
        uint32_t interfaceIp = 0;
        Endpoint destination;
        int packetSamples = 0;

        bool IsComplete() const { return interfaceIp != 0 && destination.ip != 0 && packetSamples > 0; }
        bool operator==(const Wish&) const = default;
    };

    bool CanSend() const override { return streamId_.has_value(); }
    void SendPacket(std::span<uint8_t> datagram, uint16_t sequence) override;
    void GetSocketStatus(SxSendStatus& status) const override;
    void ResetSocketCounters() override;
    void CreateStream(const std::string& sdp);
    bool DestroyStream();

    CRivermaxManager& manager_;
    const std::function<std::string()> getSdp_;
    Wish current_;
    std::optional<int> streamId_;
    RivermaxGeometry geometry_;
    std::vector<uint8_t> chunk_;
    bool isOverrun_ = false;  // nothing is sent until the stream has been made anew
    bool wantsRetry_ = false;
    int overruns_ = 0;
    std::string errorText_;
    CEventStamp constructed_, failure_, lastRetry_, lastChunk_, lastOverrun_;
    CMeasureSamplerate packetRate_;
    CSxLog log_{"Rivermax"};
};

void UseRivermax(SxSendChannelSettings& settings);  // for all senders, when the process has such an adapter

}  // namespace aoip
