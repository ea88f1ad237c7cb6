#include "aoip/channels/SendImpairments.h"

namespace aoip {

void CSxSendImpairments::Declare(CNfBuilder& tree, const std::string& key, CSxSend& sender, bool hasSecondary) {
    constexpr uint32_t kHeadingColour = 0xFFC0C0;
    sender_ = &sender;
    const CChannelPage page(tree, this, key);
    page.Add(NfLabel("_dev_options", "Development Options|Dev Options", NfFlag::BreakBefore))->colour = kHeadingColour;
    page.Add(CommandRow("_pre_rtp_drop", "Pre RTP Drop", kPreRtpDropId));
    preRtpAmount_ = page.Add({.key = "_pre_rtp_drop_amount", .title = "Pre RTP Drop Amount: %.0f", .value = 1});
    page.Add({.key = "_freeze_timestamps",
              .title = "Freeze RTP Timestamps|Freeze RTP TS|Frz RTP TS|Frz TS",
              .control = nftoggle,
              .max = 1,
              .clear = NfFlag::Visible,
              .id = kFreezeId});
    if (hasSecondary) {
        page.Add(CommandRow("_drop_both", "Drop Both", kDropBothId));
        page.Add(CommandRow("_delay_both", "Delay Both", kDelayBothId));
        page.Add(CommandRow("_dropAdelayB", "Drop A, Delay B", kDropADelayBId));
        page.Add(CommandRow("_dropBdelayA", "Drop B, Delay A", kDropBDelayAId));
    }
    for (int i = 0; i < (hasSecondary ? kStreamCount : 1); ++i) {
        if (i == kSecondary) page.Add(NfLabel("_impairment_placeholder", ""));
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
    if (id == kDropId) Drop(static_cast<Stream>(+parameter->callbackIndex));
    if (id == kDelayId) Delay(static_cast<Stream>(+parameter->callbackIndex));
    if (id == kDropBothId || id == kDropADelayBId) Drop(kPrimary);
    if (id == kDropBothId || id == kDropBDelayAId) Drop(kSecondary);
    if (id == kDelayBothId || id == kDropBDelayAId) Delay(kPrimary);
    if (id == kDelayBothId || id == kDropADelayBId) Delay(kSecondary);
}

}  // namespace aoip
