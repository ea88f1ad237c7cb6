#pragma once

#include "aoip/channels/SxSendChannelNf.h"
#include "aoip/channels/base/ChannelPage.h"

namespace aoip {

// Idle: no program shows them. The controls with which developers make a sender misbehave, to see how receivers take
// it.
class CSxSendImpairments final : private CNfParameterCallback {
public:
    // From the channel's declareExtras. The second socket is that of a twin (SecondNetwork.h), and may be absent.
    void Declare(const CChannelPage& page, CSxSend& sender, CSxSendSocket* twin);

private:
    enum Id : int {
        kPreRtpDropId,
        kFreezeId,
        kDropId,
        kDelayId,
        kDropBothId,
        kDelayBothId,
        kDropADelayBId,
        kDropBDelayAId
    };

    void NfParameterCallback(CNfParameterCallback* source, CNfParameter* parameter, int kind, void* data) override;
    const char* GetCallbackName() override { return "SxSendSocketNfImpairment"; }
    void Drop(int i) { sockets_[i]->SetDropPacketCount(dropAmounts_[i]->GetValue()); }
    void Delay(int i) { sockets_[i]->SetDelayPacket(delayAmounts_[i]->GetValue()); }

    CSxSend* sender_ = nullptr;
    std::array<CSxSendSocket*, 2> sockets_{};
    CNfParameter* preRtpAmount_ = nullptr;
    std::array<CNfParameter*, 2> dropAmounts_{}, delayAmounts_{};
};

}  // namespace aoip
