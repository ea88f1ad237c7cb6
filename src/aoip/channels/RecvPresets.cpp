#include "aoip/channels/RecvPresets.h"

#include <cstdlib>

#include "aoip/channels/base/SdpTransfer.h"
#include "aoip/wire/Sdp.h"
#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

void CSxRecvPresets::Declare(const CChannelPage& page, const Setup& setup, Channel channel) {
    if (!setup.store || setup.count == 0) return;
    channel_ = std::move(channel);
    assign_ = page.Add({.key = "_assign_button",
                        .title = "Assign",
                        .control = nftoggle,
                        .max = 1,
                        .set = kNotKept | NfFlag::BreakBefore,
                        .helpId = "sx_presets"});
    CVirtualPreset_section* const section = setup.store->FindOrAddSection(("sxrecv_" + page.GetKey()).c_str());
    for (int i = 0; i < setup.count; ++i) {
        std::unique_ptr<CNfParameter> command = NfMakeParameter(CommandRow("", "", i, "sx_presets"), this);
        command->key = FormatString("%s_preset%i", page.GetKey().c_str(), i);
        command->Set(NfFlag::BreakAfter, setup.perRow > 0 && (i + 1) % setup.perRow == 0);
        buttons_.push_back({page.Add(std::move(command)), section->FindOrAddItem(FormatString("preset%i", i).c_str())});
    }
    RefreshTitles();
}

// Old settings hold the multicast group as a number, with or without sign.
std::string CSxRecvPresets::ReadText(const Button& button) const {
    const std::string text = CVirtualPreset_item::GetValueText(button.item);
    char* end = nullptr;
    const auto group = static_cast<uint32_t>(std::strtoll(text.c_str(), &end, 0));
    const bool isGroup =
        IsInBlock(group, StreamKindBase(kStreamStandard)) || IsInBlock(group, StreamKindBase(kStreamSurround));
    return *end == '\0' && isGroup ? FormatIpAddress(group) : text;
}

CStringAbbr CSxRecvPresets::MakeButtonTitle(const std::string& text) const {
    if (text.starts_with(kSdpPrefix)) {
        const bool isWhole = text.find(kSdpSeparator) != std::string::npos;
        return Variants({"%s"}, isWhole ? CutAtChar(text, kSdpSeparator).c_str() : "Invalid");
    }
    const Endpoint endpoint = ParseSxStreamAddressPair(text, channel_.kind);
    if (endpoint.ip == 0) return Variants({"No Channel", "-"});
    const CStringAbbr title =
        ChannelAndSourceTitle(NormaliseSxAddress(text, channel_.kind), channel_.findSource(endpoint));
    return title.IsEmpty() ? AddressTitle(endpoint, channel_.kind) : title;
}

void CSxRecvPresets::RefreshTitles() {
    for (const Button& button : buttons_) Show(*button.command, {MakeButtonTitle(ReadText(button))});
}

std::string CSxRecvPresets::NormaliseEdit() const {
    const std::string text = channel_.edit->GetValueText();
    CSxSDP_Parse parser;
    SxSdpInfo sdp;
    if (!parser.Parse(text, sdp, false)) return "";
    if (parser.IsSdp()) return sdp.JoinLines();
    return NormaliseSxAddress(text, channel_.kind);
}

void CSxRecvPresets::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                         void* /*data*/) {
    if (kind != NfKind::Command || !parameter) return;
    const Button& button = buttons_.at(parameter->callbackId);
    if (!assign_->SetRaw(0)) return channel_.recall(UnfoldSdp(ReadText(button)));
    CVirtualPreset_item::SetValue(button.item, NormaliseEdit());
    RefreshTitles();
}

}  // namespace aoip
