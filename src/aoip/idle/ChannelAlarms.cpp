#include "aoip/idle/ChannelAlarms.h"

#include "nfcommonlib/net/AddressTexts.h"

namespace aoip {

namespace {

enum Total : int { kUnused, kWell, kTrouble, kFailed };

}  // namespace

void CSxChannelAlarms::Watch(CSxRecvChannelNf& channel, bool hasTwin) {
    channel.declareExtras = [this, &channel, hasTwin](const CChannelPage& page) {
        Declare(page, channel.title.first.GetLongestText(), true, hasTwin);
    };
    channel.onStatus = [this, &channel](const StatusText& words) {
        SxRecvStatus status;
        channel.GetLastStatus(status);
        const SxTwinStatus twin = status.twin.value_or(SxTwinStatus{});
        Update({.isInUse = channel.GetReceiver().IsStreamSet(),
                .isWell = GetRecvState(status) == RecvState::Good,
                .isFlowing = status.isReceiving,
                .sourceName = SourceNameTitle(channel.GetSource()).GetLongestText(),
                .channelText = words.text.GetLongestText(),
                .packetSamples = status.packetSamples,
                .streams = {{{status.address.group, status.socket.packetRate, status.socket.warnings},
                             {twin.endpoint.ip, twin.twin.packetRate, twin.twin.warnings}}}});
    };
}

void CSxChannelAlarms::Watch(CSxSendChannelNf& channel, bool hasTwin) {
    channel.declareExtras = [this, &channel, hasTwin](const CChannelPage& page) {
        Declare(page, channel.title.first.GetLongestText(), false, hasTwin);
    };
    channel.onStatus = [this, &channel](const StatusText& words) {
        const SxSendStatus status = channel.GetSender().GetStatus();
        const auto twin = channel.GetSender().GetSocket().GetTwinMedia(0);
        const bool isWell =
            status.isAwaitingSync || (status.isSending && !status.buffer.hasProblem && !status.hasSendError);
        Update({.isInUse = status.destination.ip != 0,
                .isWell = isWell,
                .isFlowing = isWell,
                .sourceName = channel.GetName(),
                .channelText = words.text.GetLongestText(),
                .packetSamples = status.packetSamples,
                .streams = {{{status.interfaceIp, status.packetRate}, {twin ? twin->interfaceIp : 0}}}});
    };
}

void CSxChannelAlarms::Declare(const CChannelPage& page, const std::string& channelTitle, bool isInput, bool hasTwin) {
    constexpr int kText = 0, kMostPackets = 10000, kMostSamples = 750;
    const auto add = [&](const char* key, const char* title, int max) {
        std::unique_ptr<CNfParameter> parameter = page.Make(AlarmValueRow(key, title, max));
        parameter->title.first.PrependToAll(channelTitle + " ");
        return page.Add(std::move(parameter));
    };
    total_ = add("_alarm_total", "Alarm Total", kFailed);
    addresses_[0] = add("_alarm_primary_addr", "Primary Addr", kText);
    if (hasTwin) addresses_[1] = add("_alarm_secondary_addr", "Secondary Addr", kText);
    sourceName_ = add("_alarm_source_name", "Source Name", kText);
    channelText_ = add("_alarm_channel_text", "Channel Text", kText);
    packetRates_[0] =
        isInput ? add("_alarm_pri_pps", "primary pkt/sec", kMostPackets) : add("_alarm_pps", "pkt/sec", kMostPackets);
    if (isInput && hasTwin) packetRates_[1] = add("_alarm_sec_pps", "secondary pkt/sec", kMostPackets);
    packetSamples_ = add("_alarm_spp", "samples per packet", kMostSamples);
    if (!isInput) return;
    warnings_ = {add("_alarm_pri_warn", "primary warning count", INT32_MAX),
                 add("_alarm_sec_warn", "secondary warning count", INT32_MAX)};
}

void CSxChannelAlarms::Update(const Values& values) {
    constexpr int kFailedAfterMs = 5000, kWarningIntervalMs = 5173;
    const TickMs now = platform::TickCount();
    if (!values.isInUse || values.isFlowing || !lastFlowing_.IsSet()) lastFlowing_.Set(now);
    const Total trouble = lastFlowing_.IsYoungerThan(now, kFailedAfterMs) ? kTrouble : kFailed;
    total_->SetRaw(!values.isInUse ? kUnused : values.isWell ? kWell : trouble);
    sourceName_->SetText(values.sourceName);
    channelText_->SetText(values.channelText);
    packetSamples_->SetRaw(values.packetSamples);

    const bool mayPublishWarnings = !warningsPublished_.IsYoungerThan(now, kWarningIntervalMs);
    for (size_t i = 0; i < values.streams.size(); ++i) {
        const Single& stream = values.streams[i];
        if (addresses_[i]) addresses_[i]->SetText(FormatIpAddress(stream.address));
        if (packetRates_[i]) packetRates_[i]->SetRaw(stream.packetRate);
        if (warnings_[i] && mayPublishWarnings && warnings_[i]->SetRaw(stream.warnings)) warningsPublished_.Set(now);
    }
}

}  // namespace aoip
