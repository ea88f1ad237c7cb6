#include "nfprocbase/network/NfPbNetConfig.h"

#include <sstream>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr int kNoticeRefreshes = 5;
constexpr int kUnknownSpeedMbits = 100;  // of virtual adapters, which have a link and tell no speed
constexpr CNfFlagSet kNotKept = NfFlag::NoSave | NfFlag::NoLoad | NfFlag::xPreset;

// 0 for all but four plain numbers.
uint32_t ParseDotted(const std::string& text) {
    const uint32_t address = ParseIpAddressMask(text);
    return FormatIpAddress(address) == text ? address : 0;
}

bool IsUsable(const platform::NetworkSettings& settings) {
    const uint32_t address = ParseDotted(settings.address), hostBits = ~ParseDotted(settings.netmask);
    const bool isMask = hostBits != ~0U && (hostBits & (hostBits + 1)) == 0;
    const uint32_t host = address & hostBits;
    return isMask && host != 0 && host != hostBits && (settings.gateway.empty() || ParseDotted(settings.gateway) != 0);
}

std::string TextOf(uint32_t address) {
    return address == 0 ? "" : FormatIpAddress(address);
}

std::string Describe(const std::string& prefix, const platform::AdapterState& state) {
    return prefix + (state.isDhcp ? " dhcp " : " static ") + TextOf(state.address) + " " + TextOf(state.netmask) + " " +
           TextOf(state.gateway) + "\n";
}

}  // namespace

void CNfPbNetConfig::Init(CNfBuilder& tree) {
    const auto add = [&](const NfRow& row) {
        auto parameter = NfMakeParameter(row, this);
        parameter->key = prefix_ + row.key;
        parameter->helpId = std::string("net") + row.key;
        parameter->userMask = 0;
        parameter->Set(kNotKept);
        if (row.control == nfedit) parameter->AddAutoGrayCondition(NfGray::NotEqual, dhcp_, 0);
        if (row.control == nfcommand) {
            parameter->confirmMode = kNfConfirmAlways;
            parameter->confirmText = "Apply the network settings?";
        }
        return tree.AddParameter(std::move(parameter));
    };
    const auto addEdit = [&](const char* key, const char* title, CNfFlagSet flags = {}) {
        return add({.key = key,
                    .title = title,
                    .control = nfedit,
                    .type = nfstring,
                    .set = flags,
                    .editStyle = kNfEditNumber});
    };
    link_ = add(NfLabel("_link", "Link: No link"));
    dhcp_ = add({.key = "_dhcp", .title = "DHCP", .control = nftoggle});
    addressEdit_ = addEdit("_address", "IP Address", NfFlag::BreakBefore);
    netmask_ = addEdit("_netmask", "Netmask");
    gateway_ = addEdit("_gateway", "Gateway");
    apply_ = add({.key = "_apply", .title = "Apply IP Settings|Apply", .control = nfcommand, .type = nfnodata});
    Refresh();
}

void CNfPbNetConfig::Refresh() {
    const platform::AdapterState state = read_(getAdapter_());
    linkMbits_ = !state.hasLink ? 0 : state.speedMbits > 0 ? state.speedMbits : kUnknownSpeedMbits;
    if (noticeRefreshes_ > 0) {
        --noticeRefreshes_;
    } else {
        const std::string speed = state.speedMbits > 0 ? FormatString("%i Mbit/s", state.speedMbits) : "Up";
        link_->SetTitle(this, MakeTitle(("Link: " + (state.hasLink ? speed : "No link")).c_str()));
    }
    if (const std::string config = Describe(prefix_, state); config != std::exchange(shownConfig_, config)) {
        dhcp_->SetValue(this, state.isDhcp);
        addressEdit_->SetValueText(this, TextOf(state.address));
        netmask_->SetValueText(this, TextOf(state.netmask));
        gateway_->SetValueText(this, TextOf(state.gateway));
    }
    if (address_.exchange(state.address) != state.address && onAddressChanged) onAddressChanged(state.address);
}

std::string CNfPbNetConfig::GetAddressText() const {
    return TextOf(address_);
}

std::string CNfPbNetConfig::GetConfigText() const {
    return Describe(prefix_, read_(getAdapter_()));
}

void CNfPbNetConfig::ApplyConfigText(const std::string& lines) {
    std::istringstream text(lines);
    for (std::string line; std::getline(text, line);) {
        std::string prefix, mode;
        platform::NetworkSettings settings;
        std::istringstream(line) >> prefix >> mode >> settings.address >> settings.netmask >> settings.gateway;
        settings.isDhcp = mode == "dhcp";
        if (prefix == prefix_) Apply(settings);
    }
}

void CNfPbNetConfig::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (!parameter || kind != NfKind::Command || parameter->controlType != nfcommand) return;
    Apply({.isDhcp = dhcp_->GetValue() != 0,
           .address = TrimmedCopy(addressEdit_->GetValueText()),
           .netmask = TrimmedCopy(netmask_->GetValueText()),
           .gateway = TrimmedCopy(gateway_->GetValueText())});
}

void CNfPbNetConfig::Apply(platform::NetworkSettings settings) {
    if (settings.isDhcp) settings = {.isDhcp = true};
    settings.adapter = getAdapter_();
    if (!settings.isDhcp && !IsUsable(settings)) return ShowNotice("Invalid address");
    if (!platform::ApplyNetwork(settings)) ShowNotice("Not available");
}

void CNfPbNetConfig::ShowNotice(const char* text) {
    noticeRefreshes_ = kNoticeRefreshes;
    link_->SetTitle(this, MakeTitle(text));
}
