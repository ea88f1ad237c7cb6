#pragma once

#include "aoip/channels/base/ChannelPage.h"
#include "aoip/send/SxSend.h"

namespace aoip {

// The controls with which developers make a sender misbehave, to see how receivers take it.
class CSxSendImpairments final : private CNfParameterCallback {
public:
    void Declare(CNfBuilder& tree, const std::string& key, CSxSend& sender, bool hasSecondary);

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
    void Drop(Stream stream) { sender_->GetSocket(stream).SetDropPacketCount(dropAmounts_[stream]->GetValue()); }
    void Delay(Stream stream) { sender_->GetSocket(stream).SetDelayPacket(delayAmounts_[stream]->GetValue()); }

    CSxSend* sender_ = nullptr;
    CNfParameter* preRtpAmount_ = nullptr;
    PerStream<CNfParameter*> dropAmounts_{}, delayAmounts_{};
};

}  // namespace aoip
