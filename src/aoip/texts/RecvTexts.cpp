#include "aoip/texts/RecvTexts.h"

namespace aoip {

namespace {

StatusText StateWords(RecvState state) {
    switch (state) {
        case RecvState::BufferWarning:
            return {BufferWarningWords(), colour::kCaution};
        case RecvState::NoData:
            return {Variants({"No Data"}), colour::kFault};
        case RecvState::PacketWarning:
            return {Variants({"Packet Warning", "Pkt Warning", "Pkt Warn", "Pkt"}), colour::kCaution};
        case RecvState::Unsupported:
            return {Variants({"Unsupported Format", "Unsupported Fmt", "Unsupported", "Unsupp"}), colour::kFault};
        case RecvState::BackupMismatch:
            return {Variants({"Backup Mismatch", "Bak Mismatch", "Bak Mis", "Bak"}), colour::kFault};
        case RecvState::BackupWarning:
            return {Variants({"Backup Warning", "Backup Warn", "Bak Warn", "Bak"}), colour::kNotice};
        case RecvState::Idle:
            return {DisabledWords()};
        case RecvState::Good:
            break;
    }
    return {{}, colour::kGood};
}

CStringAbbr RecvAddressTitle(const EndpointPair& pair, int kind) {
    const std::string text = FormatSxStreamAddressPair(pair, kind);
    if (text.starts_with("To:")) return Variants({"Backfeed %s", "Bf %s"}, text.c_str());
    const bool isNumber = FormatSxStreamAddress(pair, kind).find('.') == std::string::npos;
    return isNumber ? Variants({"Channel %s", "Ch %s"}, text.c_str()) : Variants({"%s"}, text.c_str());
}

// The names of the Sonaplex network for its own formats; empty for others.
CStringAbbr NameCompositeFormat(const SxStreamAddress& stream, int samples) {
    constexpr int kStandardSamples = 720;
    if (stream.bits != 16 || stream.channels != 1 || !IsMpxPayloadType(stream.payloadType)) return {};
    const MpxPayload payload = DescribeMpxPayload(stream.payloadType);
    const bool isLowLatency = samples == payload.sampleRate / 1000;
    if (payload.sampleRate != stream.sampleRate || (!isLowLatency && samples != kStandardSamples)) return {};
    return Variants({"%sMPX%s%s"}, isLowLatency ? "LL " : "",
                    payload.sampleRate == StreamKindSampleRate(kStreamMpxPlus) ? "+" : "",
                    payload.isLittleEndian ? " LE" : "");
}

CStringAbbr NameAudioFormat(const SxStreamAddress& stream, int samples) {
    if (stream.bits != 24 || stream.sampleRate != kMediaClockRate) return {};
    const auto is = [&](int channels, int packetSamples) {
        return stream.channels == channels && samples == packetSamples;
    };
    if (is(2, 240)) return Variants({"Standard Stereo", "Std Stereo", "Std St", "Std"});
    if (is(2, 48)) return Variants({"LL Stereo", "LL St"});
    if (is(2, 12)) return Variants({"Live Stereo", "Live St", "Live"});
    if (is(8, 60)) return Variants({"Surround", "Sur"});
    if (is(8, 48)) return Variants({"LL Surround", "LL Sur"});
    return {};
}

CStringAbbr SpellOutFormat(const SxStreamAddress& stream, int samples) {
    const CStringAbbr layout = stream.channels == 1   ? Variants({"Mono", "Mo"})
                               : stream.channels == 2 ? Variants({"Stereo", "St"})
                                                      : Variants({"%i-ch"}, stream.channels);
    CStringAbbr text = Join(Variants({"%i-bit", "%ib"}, int{stream.bits}), " ", layout);
    const int rate = stream.sampleRate;
    text.AppendToAll(rate % 1000 == 0 ? FormatString(" %ik", rate / 1000)
                                      : FormatString(" %i.%ik", rate / 1000, rate % 1000 / 100));
    text.AppendToAll(FormatString(" %i/p", samples));
    return text;
}

void AddLossLines(std::vector<StatusText>& lines, const SxRecvStatus& status, bool isCompact) {
    const auto variants = [&status](std::initializer_list<const char*> formats) {
        return Variants(formats, status.discarded, status.lost, status.late, status.resyncs);
    };
    const uint32_t shade = colour::FaultIf(status.hasPacketProblem);
    if (isCompact) {
        lines.push_back(
            {variants({"Discarded: %i, Lost: %i, Late: %i, Resyncs: %i",
                       "Discarded: %i, Lost: %i\nLate: %i, Resyncs: %i", "Disc: %i, Lost: %i, Late: %i, Res: %i",
                       "Disc: %i, Lost: %i\nLate: %i, Res: %i", "D: %i, Lost: %i\nLate: %i, R: %i",
                       "D: %i, L: %i\nLate: %i, R: %i", "D: %i, Lost: %i, Late: %i, R: %i",
                       "D: %i Lost: %i Late: %i, R: %i", "D:%i Lost:%i Late:%i, R: %i", "D:%i Lst:%i Lte:%i R:%i",
                       "D:%i Lo:%i La:%i R:%i", "D:%i Lo:%i La:%i"}),
             shade});
        return;
    }
    lines.push_back({variants({"Discarded: %i, Lost: %i", "Disc: %i, Lost: %i", "Dsc: %i, Lst: %i"}), shade});
    lines.push_back(
        {Variants({"Late: %i, Resyncs: %i", "Late: %i, Res: %i", "Late: %i, R: %i"}, status.late, status.resyncs)});
}

// Idle: of a stream with a twin.
void AddTwinLines(std::vector<StatusText>& lines, const SxTwinStatus& status) {
    const auto add = [&lines](char letter, const SxTwinStatus::Single& stream, bool isUnlike) {
        lines.push_back(
            {Variants({"%c: %i/s, Warnings: %i", "%c: %i/s, Warn: %i"}, letter, stream.packetRate, stream.warnings),
             stream.isPoor && !isUnlike ? colour::kWarn : colour::FaultIf(isUnlike)});
    };
    add('A', status.main, false);
    add('B', status.twin, status.isUnlike);
}

}  // namespace

RecvState GetRecvState(const SxRecvStatus& status) {
    if (status.socket.interfaceIp == 0 || status.address.group == 0) return RecvState::Idle;
    if (!status.isReceiving) return status.isUnsupported ? RecvState::Unsupported : RecvState::NoData;
    if (status.twin && status.twin->isUnlike) return RecvState::BackupMismatch;
    if (status.hasPacketProblem) return RecvState::PacketWarning;
    if (status.buffer.hasProblem) return RecvState::BufferWarning;
    return status.twin && status.twin->IsOnePoor() ? RecvState::BackupWarning : RecvState::Good;
}

StatusText RecvStatusText(const SxRecvStatus& status, int kind) {
    if (status.socket.interfaceIp == 0) return NoInterfaceText(GetChannelNumberOption());
    const RecvState state = GetRecvState(status);
    const StatusText words = StateWords(state);
    if (state == RecvState::Idle) return words;
    const CStringAbbr title = RecvAddressTitle(status.GetEndpoints(), kind);
    return {state == RecvState::Good ? title : Join(title, " - ", words.text), words.colour};
}

CStringAbbr DescribeStream(const SxRecvStatus& status, int kind, int emphasisUs) {
    const SxStreamAddress& stream = status.address;
    const int samples = status.packetSamples;
    if (!status.isReceiving || samples == 0) return {};
    CStringAbbr text;
    if (GetChannelNumberOption())
        text = IsMpxStreamKind(kind) ? NameCompositeFormat(stream, samples) : NameAudioFormat(stream, samples);
    if (text.IsEmpty()) text = SpellOutFormat(stream, samples);
    if (IsMpxStreamKind(kind) && emphasisUs != 0) text.AppendToAll(FormatString(" %ius", emphasisUs));
    const bool keepsWidth = samples == kMediaSamplesPerMs && status.packetRate >= 950;
    text.AppendToAll(FormatString(keepsWidth ? " %04i/s" : " %i/s", status.packetRate));
    return text;
}

std::vector<StatusText> RecvStatisticsLines(const SxRecvStatus& status, const RecvLineOptions& options) {
    std::vector<StatusText> lines{
        {DescribeStream(status, options.kind, options.emphasisUs), colour::FaultIf(status.isUnsupported)}};
    AddLossLines(lines, status, options.isCompactLoss);
    lines.push_back(OverrunLine(status.buffer, options.isCompactMargins, false));
    if (!options.isCompactMargins) lines.push_back(MarginLine(status.buffer));
    if (status.twin) AddTwinLines(lines, *status.twin);
    lines.push_back(
        {Variants({"Queue: %.01f%%, Ratio: %.04f", "Queue: %.01f%%\nRatio: %.04f", "Q: %.01f%%, Ratio: %.04f",
                   "Q: %.01f%%, Rto: %.04f", "Q: %.0f%%, R: %.04f", "Q: %.0f%% R: %.04f", "Q:%.0f%% R:%.04f"},
                  100 * status.buffer.fill, status.buffer.ratio)});
    return lines;
}

// --- Sources ---

CStringAbbr ChannelAndSourceTitle(const std::string& addressText, const SxSource& source) {
    if (source.name.empty()) return {};
    CStringAbbr title = Variants({"%s - %s @ %s", "%s - %s\n@ %s", "%s\n%s\n@ %s", "%s - %s", "%s\n%s"},
                                 addressText.c_str(), source.name.c_str(), source.host.c_str());
    title.Add(source.name);
    return title;
}

CStringAbbr SourceNameTitle(const SxSource& source) {
    if (source.name.empty()) return {};
    if (source.isFromSdp) return Variants({"%s"}, source.name.c_str());
    return Variants({"%s @ %s", "%s\n%s", "%s"}, source.name.c_str(), source.host.c_str());
}

std::string SourceText(const std::string& addressText, const SxSource& source, bool isLongForm) {
    if (addressText.empty()) return "No Channel";
    if (source.name.empty()) return addressText.find('.') != std::string::npos ? addressText : "Channel " + addressText;
    const std::string name = SourceNameTitle(source).GetLongestText();
    return isLongForm ? addressText + " - " + name : name + " (" + addressText + ")";
}

CStringAbbr SummaryWithSource(const CStringAbbr& title, const std::string& addressText, const SxSource& source) {
    CStringAbbr summary = Join(title, ": ", SourceNameTitle(source));
    summary.AppendToAll(" (" + addressText + ")");
    summary.Add(title.GetShortest() + ": " + source.name);
    return summary;
}

}  // namespace aoip
