#include "aoip/texts/SendTexts.h"

namespace aoip {

namespace {

// No words: all is well.
StatusText StateWords(const SxSendStatus& status, bool isClipping) {
    if (!status.isEnabled) return {Variants({"Disabled"})};
    if (status.buffer.hasProblem) return {BufferWarningWords(), colour::kCaution};
    if (status.isSending && isClipping) return {Variants({"Clipping"}), colour::kFault};
    if (status.isSending) return {{}, colour::kGood};
    if (status.isSilent) return {Variants({"Silence"})};
    if (status.isAwaitingSync) return {Variants({"Awaiting Sync", "Wait Sync", "Sync"}), colour::kNotice};
    return {Variants({"Not Sending"}), colour::kFault};
}

CStringAbbr NameMode(int packetSamples) {
    switch (packetSamples) {
        case 12:
            return Variants({"Stream Mode: Live", "Stream: Live"});
        case 48:
            return Variants({"Stream Mode: Low Latency", "Stream Mode: LL", "Stream: LL"});
        case 60:
            return Variants({"Stream Mode: Surround", "Stream Mode: Sur", "Stream: Sur"});
        case 240:
            return Variants({"Stream Mode: Standard", "Stream Mode: Std", "Stream: Std"});
        default:
            return {};
    }
}

StatusText ModeLine(const SxSendStatus& status, bool isHighRate) {
    CStringAbbr text = isHighRate ? CStringAbbr() : NameMode(status.packetSamples);
    const bool keepsWidth = !text.IsEmpty() && status.packetSamples == kMediaSamplesPerMs && status.packetRate >= 950;
    if (text.IsEmpty()) text = Variants({"Samples: %i"}, status.packetSamples);
    text.AppendToAll(FormatString(keepsWidth ? "  %04i/s" : "  %i/s", status.packetRate));
    return {text, colour::FaultIf(status.isEnabled && status.destination.ip != 0 && !status.isSending)};
}

}  // namespace

StatusText SendStatusText(const SxSendStatus& status, int kind, bool isClipping) {
    if (status.interfaceIp == 0) return NoInterfaceText(true);
    if (status.destination.ip == 0) return {DisabledWords()};
    const CStringAbbr title = AddressTitle(status.destination, kind);
    const StatusText words = StateWords(status, isClipping);
    return {words.text.IsEmpty() ? title : Join(title, " - ", words.text), words.colour};
}

std::vector<StatusText> SendStatisticsLines(const SxSendStatus& status, const SendLineOptions& options) {
    std::vector<StatusText> lines{ModeLine(status, options.isHighRate),
                                  OverrunLine(status.buffer, options.isCompactMargins, true)};
    if (!options.isCompactMargins) lines.push_back(MarginLine(status.buffer));
    if (!options.isSynchronous)
        lines.push_back({Variants({"Queue: %.01f%%, Ratio: %.04f"}, 100 * status.buffer.fill, status.buffer.ratio)});
    if (status.errorText.empty()) {
        lines.push_back({Variants({"Send Errors: %i"}, status.sendErrors), colour::FaultIf(status.hasSendError)});
    } else {
        lines.push_back({Variants({"%s"}, status.errorText.c_str()), colour::kFault});
    }
    return lines;
}

}  // namespace aoip
