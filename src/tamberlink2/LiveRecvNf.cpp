#include "tamberlink2/LiveRecvNf.h"

#include <cmath>

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace tamberlink2 {
namespace {

constexpr int kFaderCurve = 36, kDoublingCurve = 84;  // the second doubles every ten steps
constexpr int kUnityFader = 100;
constexpr int kStatusMs = 250;

float FaderToGain(int position) {
    return static_cast<float>(std::trunc(std::pow(1.035265, position) * 5242.88 * position + 0.126976) * 0x1p-24);
}

}  // namespace

void CLiveRecvNf::Setup(CNfBuilder& tree, const Settings& settings) {
    const char* const suffix = settings.keySuffix.c_str();
    const auto addLabel = [&](const std::string& key, const std::string& text, CNfFlagSet flags = {}) {
        return tree.AddParameter(NfMakeParameter(NfLabel(key.c_str(), text.c_str(), flags)));
    };
    outputRate_ = settings.input.outputRate;
    const bool hasStarted = receiver_.Start(settings.input);
    DeclareControls(tree, settings);
    addLabel(FormatString("liverecv_info%s", suffix),
             hasStarted ? FormatString("Port: %i", receiver_.GetPort()) : "Error Initializing");
    const CNfFlagSet lineFlags[] = {NfFlag::BreakBefore, {}, {}, NfFlag::BreakAfter};
    for (int i = 0; i < std::ssize(statusLines_); ++i) {
        statusLines_[i] = addLabel(FormatString("status_%i_%s", i, suffix), "Status", lineFlags[i]);
    }
    values_.ApplyNow();
    statusTimer_.SetName("LiveRecvNf::statusTimer");
    statusTimer_.Start(this, kStatusMs);
}

void CLiveRecvNf::DeclareControls(CNfBuilder& tree, const Settings& settings) {
    const auto declare = [&](NfRow row, const CNfTableDeclarer::Finish& finish = {}) {
        const std::string key = row.key + settings.keySuffix;
        row.key = key.c_str();
        values_.Declarer(tree).BeforeAdd(finish).Declare(row);
    };
    values_.SetListener(this);
    declare({.key = "liverecv_gain_",
             .title = "Gain: %+.01f dB",
             .max = 132,
             .curve = kFaderCurve,
             .field = NfField<&Values::gain>,
             .atValue = {"Gain: MUTE", 0}},
            [](CNfParameter& gain, const NfRow&, int) { gain.AddValueTitle(kUnityFader, MakeTitle("Gain: 0.0 dB")); });
    if (settings.afterGain) settings.afterGain(*this);
    declare({.key = "liverecv_packet_buffers",
             .title = "Packet Buffers: %.0f|Packets: %.0f",
             .max = 50,
             .field = NfField<&Values::packetBuffers>});
    declare({.key = "liverecv_bufsize",
             .title = "Fifo Buffer: %.01f ms|Buf: %.01f ms|Buf: %.01f",
             .min = 16,
             .max = 80,
             .curve = kDoublingCurve,
             .field = NfField<&Values::fifo>});
    declare({.key = "liverecv_reset_stats",
             .title = "Reset Statistics|Reset Stats",
             .control = nfcommand,
             .type = nfnodata});
}

void CLiveRecvNf::RequestStop() {
    receiver_.RequestStop();
    statusTimer_.Suspend();
}

void CLiveRecvNf::Stop() {
    statusTimer_.Stop();
    receiver_.Stop();
}

void CLiveRecvNf::Apply(const Values& values) {
    const double fifoMs = std::exp2(values.fifo / 10.0);
    receiver_.GetResampler().SetTargetLatency(static_cast<int>(fifoMs * outputRate_ * 0.001));
    receiver_.SetDepth(values.packetBuffers);
    receiver_.GetGain().SetGainLinear(FaderToGain(values.gain));
}

void CLiveRecvNf::NfParameterCallback(CNfParameterCallback*, CNfParameter* parameter, int kind, void*) {
    if (kind != NfKind::Command || !parameter || parameter->controlType != nfcommand) return;
    receiver_.GetResampler().ResetCounters();
    receiver_.ResetStatistics();
}

void CLiveRecvNf::OnTimer(CUtilityTimer*) {
    std::array<CStringAbbr, 4> lines{CStringAbbr(), CStringAbbr(), DescribeLosses(), DescribeStream()};
    receiver_.GetResampler().GetStatusText(lines[0]);
    receiver_.GetResampler().GetRatioText(lines[1]);
    for (size_t i = 0; i < lines.size(); ++i) statusLines_[i]->SetTitle(this, lines[i]);
}

CStringAbbr CLiveRecvNf::DescribeLosses() const {
    CStringAbbr text;
    for (const char* const format :
         {"Late: %i  Resent: %i  Discarded: %i  Lost: %i", "Late: %i  Resent: %i  Disc: %i  Lost: %i",
          "Late: %i  Rsnt: %i  Disc: %i  Lost: %i", "Late: %i Rsnt: %i Disc: %i Lost: %i",
          "Lt: %i Rs: %i Di: %i Lo: %i"}) {
        text.Add(FormatString(format, receiver_.GetLateCount(), receiver_.GetResentCount(),
                              receiver_.GetDiscardedCount(), receiver_.GetLostCount()));
    }
    return text;
}

CStringAbbr CLiveRecvNf::DescribeStream() {
    const int rate = receiver_.GetDatagramRate(), samples = receiver_.GetSamplesPerDatagram();
    const uint32_t sender = receiver_.GetSender();
    CStringAbbr text;
    for (const char* const format : {"Receiving: %i/s, %i samples", "Receiving: %i/s, %i smp", "Recv: %i/s, %i smp"}) {
        text.Add(FormatString(format, rate, samples));
    }
    text.Add(FormatString("Recv: %i/s", rate));
    if (sender != 0) text.AppendToAll(", " + FormatIpAddress(sender));
    return text;
}

}  // namespace tamberlink2
