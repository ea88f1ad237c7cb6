#include "aoip/idle/SendImpairments.h"

namespace aoip {

void CSxSendImpairments::Declare(const CChannelPage& ofChannel, CSxSend& sender, CSxSendSocket* twin) {
    constexpr uint32_t kHeadingColour = 0xFFC0C0;
    sender_ = &sender;
    sockets_ = {&sender.GetSocket(), twin};
    const CChannelPage page(ofChannel.GetTree(), this, ofChannel.GetKey());
    page.Add(NfLabel("_dev_options", "Development Options|Dev Options", NfFlag::BreakBefore))->colour = kHeadingColour;
    page.Add(CommandRow("_pre_rtp_drop", "Pre RTP Drop", kPreRtpDropId));
    preRtpAmount_ = page.Add({.key = "_pre_rtp_drop_amount", .title = "Pre RTP Drop Amount: %.0f", .value = 1});
    page.Add({.key = "_freeze_timestamps",
              .title = "Freeze RTP Timestamps|Freeze RTP TS|Frz RTP TS|Frz TS",
              .control = nftoggle,
              .max = 1,
              .clear = NfFlag::Visible,
              .id = kFreezeId});
    if (twin) {
        page.Add(CommandRow("_drop_both", "Drop Both", kDropBothId));
        page.Add(CommandRow("_delay_both", "Delay Both", kDelayBothId));
        page.Add(CommandRow("_dropAdelayB", "Drop A, Delay B", kDropADelayBId));
        page.Add(CommandRow("_dropBdelayA", "Drop B, Delay A", kDropBDelayAId));
    }
    for (int i = 0; i < (twin ? 2 : 1); ++i) {
        if (i == 1) page.Add(NfLabel("_impairment_placeholder", ""));
        page.Add(CommandRow("_{n}_drop_packet", "Drop Packet", kDropId), i);
        dropAmounts_[i] = page.Add({.key = "_{n}_drop_packet_amount", .title = "Drop Amount: %.0f", .value = 1}, i);
        page.Add(CommandRow("_{n}_delay_packet", "Delay Packet", kDelayId), i);
        delayAmounts_[i] = page.Add({.key = "_{n}_delay_packet_amount", .title = "Delay Amount: %.0f", .value = 5}, i);
    }
}

void CSxSendImpairments::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                             void* /*data*/) {
    if (!parameter) return;
    const int id = parameter->callbackId;
    if (id == kFreezeId) sender_->SetFreezeTimestamps(parameter->GetValue() != 0);
    if (kind != NfKind::Command) return;
    if (id == kPreRtpDropId) sender_->SetPreRtpDrop(preRtpAmount_->GetValue());
    if (id == kDropId) Drop(parameter->callbackIndex);
    if (id == kDelayId) Delay(parameter->callbackIndex);
    if (id == kDropBothId || id == kDropADelayBId) Drop(0);
    if (id == kDropBothId || id == kDropBDelayAId) Drop(1);
    if (id == kDelayBothId || id == kDropBDelayAId) Delay(0);
    if (id == kDelayBothId || id == kDropADelayBId) Delay(1);
}

}  // namespace aoip
