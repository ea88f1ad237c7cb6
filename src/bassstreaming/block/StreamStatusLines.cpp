#include "bassstreaming/block/StreamStatusLines.h"

#include "bassstreaming/block/StreamParameters.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/text/TimeTexts.h"

namespace bassstreaming {
namespace {

constexpr uint32_t kCatchingUpColour = 0xFFFF40, kNoFlowColour = 0xFF8080;
constexpr uint32_t kBadColour = 0xFFA0A0, kGoodColour = 0xA0FFA0, kDoubtfulColour = 0xFFFFA0;

// Each form takes all values, or the first of them. "%%%%" is a percent sign in the title.
template <class... Values>
CStringAbbr FormatForms(std::initializer_list<const char*> forms, Values... values) {
    CStringAbbr title;
    for (const char* const form : forms) title.Add(FormatString(form, values...));
    return title;
}

CStringAbbr DescribeState(const CBassStreamRecv& receiver, const StreamBlockStatus& block) {
    const CStreamPlayout& playout = receiver.GetPlayout();
    switch (block.status) {
        case StreamStatus::Idle:
            return MakeTitle(block.isStandbyMode ? "Standby" : "Idle");
        case StreamStatus::Connecting:
        case StreamStatus::WaitingToRetry:
            return FormatForms({"Connecting [%i]"}, receiver.GetAttemptCount());
        case StreamStatus::Playing: {
            const std::string upTime = "(" + FormatDuration(receiver.GetUpTime()) + ")";
            const auto delayMs = static_cast<int>(int64_t{playout.GetFillSamples()} * 1000 / block.sampleRate);
            CStringAbbr title = FormatForms({"Playing %s - Delay: %i ms", "Playing %s - Dly: %i ms",
                                             "Play %s - Dly: %i ms", "%s - Delay: %i ms", "%s - Dly: %i ms"},
                                            upTime.c_str(), delayMs);
            title.sprintf_add("Delay: %i ms", delayMs);
            return title;
        }
        case StreamStatus::Buffering:
            return FormatForms({"Buffering: %.0f%%%% (Speed %.0f%%%%)", "Buffering: %.0f%%%% (Spd %.0f%%%%)",
                                "Buf: %.0f%%%% (Spd %.0f%%%%)", "Buf: %.0f%%%%"},
                               playout.GetFillPercent(), receiver.GetRate5sPercent());
        default:
            return MakeTitle("Stabilizing...");
    }
}

CStringAbbr DescribeStream(const CBassStreamRecv& receiver, const StreamBlockStatus& block) {
    if (block.status == StreamStatus::Bursting) return MakeTitle("Waiting for burst to end.");
    if (block.status == StreamStatus::TooSlow) return MakeTitle("Slow Connection.|Slow Conn.");
    if (block.status == StreamStatus::Stabilizing) {
        CStringAbbr title =
            MakeTitle(block.isStandbyMode ? "Waiting for GO signal from primary source.|Waiting for GO signal."
                                          : "Waiting for rate to stabilize.");
        title.Variants.emplace_back();
        return title;
    }
    const CBassStreamRecv::Connection connection = receiver.GetConnection();
    const CStringAbbr type = FormatForms({connection.bitrateKbps > 0 ? "Type: %s, %i kbps" : "Type: %s"},
                                         CodecName(connection.codec), connection.bitrateKbps);
    if (block.status != StreamStatus::Playing) return type;
    const CStringAbbr current = FormatForms({"Cur: %i kbps", "Cur: %i k"}, receiver.GetDownloadKbps());
    return CStringAbbr::StringAbbrCat(type, &current, ". ");
}

CStringAbbr DescribeReception(const CBassStreamRecv& receiver, StreamStatus status) {
    if (status >= StreamStatus::Stabilizing) {
        return FormatForms({"Current Receive Rate: %.0f %%%%", "Current Recv Rate: %.0f %%%%",
                            "Cur Recv Rate: %.0f %%%%", "Cur Rate: %.0f %%%%"},
                           receiver.GetRate5sPercent());
    }
    return FormatForms(
        {"Reconnects: %i, Dropouts: %i, SRC Ratio: %.03f", "Reconnects: %i, Dropouts: %i\nSRC Ratio: %.03f",
         "Reconn: %i, Dropouts: %i\nSRC Ratio: %.03f", "Reconn: %i, D/o: %i\nSRC Ratio: %.03f",
         "Reconnects: %i, Dropouts: %i, SRC: %.03f", "Reconn: %i, Dropouts: %i, SRC: %.03f",
         "Reconn: %i, D/o: %i, SRC: %.03f", "R/c: %i, D/o: %i, SRC: %.03f", "R/c %i D/o %i SRC %.03f"},
        receiver.GetReconnectCount(), receiver.GetUnderrunCount(), receiver.GetPlayout().GetCorrection());
}

CStringAbbr DescribeTitle(const CBassStreamRecv& receiver, StreamStatus status) {
    std::string text = EscapeForTitle(receiver.GetConnection().title);
    if (status != StreamStatus::Playing || text.empty()) return {};
    while (SearchReplace(text, "  ", " ")) {
    }
    CStringAbbr title = FormatForms({"Metadata: %s", "MD: %s", "%s"}, text.c_str());
    title.AddIfReplaced(text, " - ", "\n", 1, 0);
    title.Add("MD: Present");
    return title;
}

StreamStatusLine DescribeAudio(const CBassStreamRecv& receiver, const StreamBlockStatus& block) {
    if (!block.showsSilence || !receiver.HasUrlList()) return {};
    if (receiver.HasAudio()) {
        const bool isBack = receiver.GetPlayout().IsPlayingBackBuffer();
        return {
            MakeTitle(isBack ? "Audio Present (Back Buffer)|Audio (Back Buffer)|Audio (Back Buf)" : "Audio Present"),
            kGoodColour};
    }
    const bool isCounted = block.silentS >= 1 && block.silentS <= 99;
    return {isCounted ? FormatForms({"Silence: %i seconds", "Silence: %i secs", "Silence: %is"}, block.silentS)
                      : MakeTitle("Silence"),
            block.isSilentTooLong ? kBadColour : kDoubtfulColour};
}

StreamStatusLine DescribeTest(const UrlTestResult& test) {
    constexpr uint32_t kColours[] = {kNfNoColour, kBadColour, kGoodColour, kDoubtfulColour};
    return {FormatForms({"%s"}, EscapeForTitle(test.text).c_str()), kColours[test.status - UrlTestResult::kUntested]};
}

}  // namespace

std::vector<StreamStatusLine> MakeStatusLines(const CBassStreamRecv& receiver, const StreamBlockStatus& block) {
    if (!block.hasAudioFlow) return {{MakeTitle("NO AUDIO FLOW|NO FLOW"), kNoFlowColour}};
    std::vector<StreamStatusLine> lines = {
        {DescribeState(receiver, block), receiver.GetPlayout().IsCatchingUp() ? kCatchingUpColour : kNfNoColour}};
    if (block.status != StreamStatus::Idle) {
        lines.insert(lines.end(), {{DescribeStream(receiver, block)},
                                   {DescribeReception(receiver, block.status)},
                                   {DescribeTitle(receiver, block.status)},
                                   DescribeAudio(receiver, block)});
    } else if (block.isStandbyMode) {
        for (const UrlTestResult& test : block.urlTests) lines.push_back(DescribeTest(test));
    }
    return lines;
}

}  // namespace bassstreaming
