#include "aoip/channels/base/ChannelAlarms.h"

#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

namespace {

enum Total : int { kUnused, kWell, kTrouble, kFailed };

}  // namespace

void CSxChannelAlarms::Declare(const CChannelPage& page, const std::string& channelTitle, bool isInput,
                               bool hasSecondary) {
    constexpr int kText = 0, kMostPackets = 10000, kMostSamples = 750;
    const auto add = [&](const char* key, const char* title, int max) {
        std::unique_ptr<CNfParameter> parameter = page.Make(AlarmValueRow(key, title, max));
        parameter->title.first.PrependToAll(channelTitle + " ");
        return page.Add(std::move(parameter));
    };
    total_ = add("_alarm_total", "Alarm Total", kFailed);
    addresses_[kPrimary] = add("_alarm_primary_addr", "Primary Addr", kText);
    if (hasSecondary) addresses_[kSecondary] = add("_alarm_secondary_addr", "Secondary Addr", kText);
    sourceName_ = add("_alarm_source_name", "Source Name", kText);
    channelText_ = add("_alarm_channel_text", "Channel Text", kText);
    packetRates_[kPrimary] =
        isInput ? add("_alarm_pri_pps", "primary pkt/sec", kMostPackets) : add("_alarm_pps", "pkt/sec", kMostPackets);
    if (isInput && hasSecondary) packetRates_[kSecondary] = add("_alarm_sec_pps", "secondary pkt/sec", kMostPackets);
    packetSamples_ = add("_alarm_spp", "samples per packet", kMostSamples);
    if (!isInput) return;
    warnings_ = {add("_alarm_pri_warn", "primary warning count", INT32_MAX),
                 add("_alarm_sec_warn", "secondary warning count", INT32_MAX)};
}

void CSxChannelAlarms::Update(const Values& values) {
    constexpr int kFailedAfterMs = 5000, kWarningIntervalMs = 5173;
    if (!total_) return;
    const TickMs now = platform::TickCount();
    if (!values.isInUse || values.isFlowing || !lastFlowing_.IsSet()) lastFlowing_.Set(now);
    const Total trouble = lastFlowing_.IsYoungerThan(now, kFailedAfterMs) ? kTrouble : kFailed;
    total_->SetRaw(!values.isInUse ? kUnused : values.isWell ? kWell : trouble);
    sourceName_->SetText(values.sourceName);
    channelText_->SetText(values.channelText);
    packetSamples_->SetRaw(values.packetSamples);

    const bool mayPublishWarnings = !warningsPublished_.IsYoungerThan(now, kWarningIntervalMs);
    for (const Stream stream : {kPrimary, kSecondary}) {
        if (addresses_[stream]) addresses_[stream]->SetText(FormatIpAddress(values.addresses[stream]));
        if (packetRates_[stream]) packetRates_[stream]->SetRaw(values.packetRates[stream]);
        if (warnings_[stream] && mayPublishWarnings && warnings_[stream]->SetRaw(values.warnings[stream]))
            warningsPublished_.Set(now);
    }
}

}  // namespace aoip
