#include "aoip/SxClockNf.h"

#include <utility>

#include "aoip/channels/base/ChannelPage.h"
#include "aoip/send/SxSendSocket.h"
#include "aoip/texts/ClockTexts.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

namespace {

enum Id : int { kLabelId, kDisplayId, kModeId, kDelayRequestId, kDomainId, kDeadBandId, kHostnameId };

constexpr int kSourceLines = 6;

constexpr NfChoiceRow kDisplayModes[] = {{"Sonaplex|SX", 1}, {"AES67", 0}};
constexpr NfChoiceRow kClockModes[] = {{"Sonaplex|SX", kClockSonaplex}, {"PTP (IEEE-1588)|PTP", kClockPtp}};
constexpr NfChoiceRow kDelayRequests[] = {{"Unicast|Ucast", 0}, {"Multicast|Mcast", 1}};
constexpr NfGrayRows kOnlyWithPtp{{NfGray::NotEqual, "sx_clockmode", kClockPtp}};

constexpr NfRow kChoiceRows[] = {
    {.key = "sx_display_mode",
     .title = "Address Display|Addr Display|Addr Disp",
     .control = nfmultistring,
     .max = 1,
     .value = 1,
     .choices = kDisplayModes,
     .set = NfFlag::BreakBefore,
     .helpId = "sx_display_mode",
     .id = kDisplayId},
    {.key = "sx_clockmode",
     .title = "Clock Mode|Clock",
     .control = nfmultistring,
     .max = kClockPtp,
     .value = kClockSonaplex,
     .choices = kClockModes,
     .helpId = "sx_clockmode",
     .id = kModeId},
    {.key = "sx_ptp_delay_req",
     .title = "Delay Request|Delay Req|Dly Req",
     .control = nfmultistring,
     .max = 1,
     .choices = kDelayRequests,
     .gray = kOnlyWithPtp,
     .helpId = "sx_ptp_delay_req",
     .id = kDelayRequestId},
};

// It is stored and shown; the supervision re-takes whatever it says.
constexpr NfRow kRetakeRow{.key = "sx_aggressive_retake",
                           .title =
                               "Re-take all channels if no clock received|Re-take all channels if no clock|"
                               "Re-take all if no clock|Re-take if no clk|R/tk if no clk",
                           .control = nftoggle,
                           .max = 1};

constexpr NfRow kTuningRows[] = {
    {.key = "sx_ptp_clock_domain",
     .title = "PTP Clock Domain|PTP Clock Dom|PTP Dom",
     .control = nfedit,
     .max = 255,
     .gray = kOnlyWithPtp,
     .helpId = "sx_ptp_clock_domain",
     .id = kDomainId,
     .maxText = 3},
    {.key = "sx_clock_pll_deadband_scale",
     .title = "PLL Clock Deadband Scale",
     .type = nffloat,
     .min = 10,
     .scale = 10,
     .value = 10,
     .clear = NfFlag::Visible,
     .id = kDeadBandId},
    {.key = "sonaplex_hostname",
     .title = "Sonaplex Hostname",
     .control = nfedit,
     .type = nfstring,
     .clear = NfFlag::Visible,
     .id = kHostnameId},
};

}  // namespace

void CSxClockNf::AddClockPage(CNfBuilder& tree, const Options& options) {
    const bool showsDelayRequest = ReadRegistrySwitch("show_ptp_delay_req_type", 0) != 0;
    CNfTableDeclarer declarer(tree, this);
    declarer.BeforeAdd([&](CNfParameter& parameter, const NfRow& row, int) {
        if (!options.isVisible || (row.id == kDelayRequestId && !showsDelayRequest))
            parameter.Set(NfFlag::Visible, false);
        if (row.control == nftext) labels_.push_back(&parameter);
        if (row.id == kHostnameId) hostname_ = &parameter;
    });
    declarer.Declare(NfGroup("sx_clock", "Clock|Clk"));
    declarer.Declare(LabelRow("sx_clock_status", "sx_clock_status"));
    const NfRow source = LabelRow("sx_clock_source_{i}", "sx_clock_status");
    for (int i = 0; i < kSourceLines; ++i) declarer.DeclareItem({&source, 1}, i);
    declarer.Declare(kChoiceRows);
    if (options.offersRetakeOption) declarer.Declare(kRetakeRow);
    declarer.Declare(kTuningRows);
}

void CSxClockNf::NfParameterCallback(CNfParameterCallback* /*source*/, CNfParameter* parameter, int kind,
                                     void* /*data*/) {
    if (!parameter || (kind != NfKind::Changed && kind != NfKind::ClientChanged && kind != NfKind::Loaded)) return;
    const int value = parameter->GetValue();
    switch (parameter->callbackId) {
        case kDisplayId:
            return SetChannelNumberOption(value != 0);
        case kModeId:
            return clock_.SetClockMode(value);
        case kDelayRequestId:
            return clock_.SetDelayReqMulticast(value != 0);
        case kDomainId:
            return clock_.SetPtpDomain(value);
        case kDeadBandId:
            return clock_.SetDeadBandScale(static_cast<float>(parameter->GetDisplayValue()));
    }
}

void CSxClockNf::UpdateClockStatus() {
    constexpr uint32_t kInactive = 0xB0B0B0;
    const CSxClockStatus status = clock_.GetStatus();
    if (std::exchange(wasPresent_, status.hasCurrentPackets) != status.hasCurrentPackets) LogPresence(status);
    std::vector<StatusText> lines{ClockStatusText(status)};
    for (const SxClockLine& line : status.lines)
        lines.push_back({line.text, line.isActive ? colour::kNone : kInactive});
    Show(labels_, lines);
}

void CSxClockNf::ShowSwitchedOff() {
    Show(labels_, {{Variants({"Audio over IP is off", "AoIP off"})}});
}

void CSxClockNf::LogPresence(const CSxClockStatus& status) {
    const bool isPtp = status.mode == kClockPtp;
    const char* const name = isPtp ? "PTP" : "Sonaplex";
    if (!status.hasCurrentPackets) return log_.LogThrottled(throttle_, kLogWarning, "SXSend: %s Clock Missing", name);
    const std::string priority = isPtp ? "" : FormatString(" Prio, %i", status.masterPriority);
    log_.LogThrottled(throttle_, kLogInfo, "SXSend: %s Clock Present. Source: %s%s", name,
                      FormatIpAddress(status.masterIp).c_str(), priority.c_str());
}

}  // namespace aoip
