#include "nftcp/client/status/NfTcpLinkStatistics.h"

#include <algorithm>

#include "newframeworklib/tree/NfParameterTable.h"
#include "nfcommonlib/net/packages/Package.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nftcp/client/tree/NfTcpMirror.h"

namespace {

constexpr int kBytesPerKilobit = 128;
constexpr int kBandwidthCurve = 67;

constexpr NfRow Readout(const char* key, int type, const char* title, CNfFlagSet flags = {}, int curve = 0) {
    return {.key = key,
            .title = title,
            .control = nftext,
            .type = type,
            .max = INT32_MAX,
            .curve = curve,
            .set = flags | NfFlag::NoStored};
}

enum Row : int { Ping, Bandwidth, AudioFormat, ReceiveRate, SendRate, Duration, ReceivedKb, SentKb, NoAnswer };
constexpr NfRow kRows[] = {
    Readout("ping_time", nfint, "Current Ping: %.0f ms|Ping: %.0f ms|Ping: %.0f"),
    Readout("tcp_bandwidth", nfstring, "Link Bandwidth|Link BW|BW", {}, kBandwidthCurve),
    Readout("audio_format", nfstring, "Audio Format|Audio Fmt|Audio"),
    Readout("recv_rate", nfint, "Receive Rate: %.0f kbps|Receive: %.0f kbps|Recv: %.0f kbps|Recv: %.0f k",
            NfFlag::BreakBefore),
    Readout("send_rate", nfint, "Send Rate: %.0f kbps|Send: %.0f kbps|Send: %.0f k"),
    Readout("tcp_session_duration", nfstring, "Session Duration|Duration", NfFlag::BreakBefore),
    Readout("recv_count_kb", nfint, "Received: %.0f KBytes|Recv: %.0f KBytes|Recv: %.0f KB"),
    Readout("send_count_kb", nfint, "Sent: %.0f KBytes|Sent: %.0f KB"),
    // For the red bar, not for the page of the others.
    {.key = "no_answer",
     .title = "%s",
     .control = nftext,
     .type = nfstring,
     .set = NfFlag::NoStored,
     .clear = NfFlag::Visible},
};

}  // namespace

void CNfTcpLinkStatistics::Traffic::Count(int payloadBytes) {
    const auto bytes = static_cast<uint32_t>(payloadBytes + SimpleComm::kMaxHeaderBytes);
    thisSecond += bytes;
    total += bytes;
}

void CNfTcpLinkStatistics::Declare(CNfTcpMirror& tree, bool isVisible) {
    for (const NfRow& row : kRows) {
        std::unique_ptr<CNfParameter> parameter = NfMakeParameter(row, &tree);
        if (!isVisible) parameter->Set(NfFlag::Visible, false);
        parameters_.push_back(parameter.get());
        tree.AddLocalParameter(std::move(parameter));
    }
}

void CNfTcpLinkStatistics::Reset() {
    isOpen_ = false;
    parameters_.clear();
    for (Traffic* const traffic : {&sent_, &received_}) traffic->total = traffic->thisSecond = 0;
}

void CNfTcpLinkStatistics::Show(int row, uint64_t value) {
    if (isOpen_) parameters_[row]->SetRaw(static_cast<int32_t>(std::min<uint64_t>(value, INT32_MAX)));
}

void CNfTcpLinkStatistics::Show(int row, const std::string& text) {
    if (isOpen_) parameters_[row]->SetText(text);
}

void CNfTcpLinkStatistics::ShowPing(int ms) {
    Show(Ping, static_cast<uint64_t>(ms));
}

void CNfTcpLinkStatistics::ShowBenchmark(const std::string& bandwidth, const std::string& audioFormat) {
    Show(Bandwidth, bandwidth);
    Show(AudioFormat, audioFormat);
}

void CNfTcpLinkStatistics::ShowNoAnswer(const std::string& text) {
    Show(NoAnswer, text);
}

void CNfTcpLinkStatistics::ShowRates() {
    Show(ReceiveRate, received_.thisSecond.exchange(0) / kBytesPerKilobit);
    Show(SendRate, sent_.thisSecond.exchange(0) / kBytesPerKilobit);
}

void CNfTcpLinkStatistics::ShowTotals(int64_t sessionMs) {
    Show(ReceivedKb, received_.total / 1024);
    Show(SentKb, sent_.total / 1024);
    const auto seconds = static_cast<int>(sessionMs / 1000), hundredths = static_cast<int>(sessionMs / 10 % 100);
    Show(Duration, FormatString("%02i:%02i:%02i.%02i", seconds / 3600, seconds / 60 % 60, seconds % 60, hundredths));
}

std::string CNfTcpLinkStatistics::GetBandwidthText(int bytesPerSecond) {
    constexpr double kKbpsPerMbps = 1024, kFastestMbps = 50;
    const double kbps = static_cast<double>(bytesPerSecond) / kBytesPerKilobit;
    if (kbps > kFastestMbps * kKbpsPerMbps) return "> 50 mbps";
    return kbps > kKbpsPerMbps ? FormatString("%.01f mbps", kbps / kKbpsPerMbps) : FormatString("%.01f kbps", kbps);
}
