#include "corvex/input/MpxInput.h"

#include <algorithm>
#include <utility>

#include "corvex/StatusRows.h"
#include "corvexlib/Corvex_Trevo.h"
#include "glisseo/detectors/GetPeak.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/data/numbers/Decibels.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace {

constexpr double kCompositeFullScale = 0x1p23;
constexpr int kFirstNetworkPort = 6950;

}  // namespace

void CMpxInput::Declare(CNfBuilder& tree, int sampleRate) {
    static constexpr NfChoiceRow kSources[] = {
        {"Off", kOff}, {"Device", kDevice}, {"Sonaplex|SX", kSonaplex}, {"Network|Net", kNetwork}};
    static constexpr NfRow kRows[] = {
        {.key = "mpx_in{n}_source",
         .title = "MPX Input {n}|MPX In {n}",
         .control = nfmultistring,
         .max = kNetwork,
         .field = NfField<&Values::source>,
         .choices = kSources,
         .set = NfFlag::BreakBefore},
        {.key = "mpx_in{n}_gain",
         .title = "MPX In {n} Gain: %.01f dB|Gain: %.01f dB",
         .min = -120,
         .max = 120,
         .scale = 10,
         .field = NfField<&Values::gainDb>},
    };
    values_.Declarer(tree).DeclareItem(kRows, index_);
    const NfRow status = ReadoutRow("status_mpx_in{n}", "MPX Input {n}: %s|%s", nfstring);
    status_ = tree.AddParameter(NfMakeParameter(status, nullptr, index_));

    compositeRate_ = CMpxDecoder::kDecimation * sampleRate;
    pilot_.Reset(compositeRate_, kCompositeFullScale);
    rds_.Process(nullptr, compositeRate_, 0);  // so that the audio thread finds its memory ready
}

void CMpxInput::OpenNetworkPort() {
    network_.SetSampleBits(24);
    network_.SetTimeCriticalApp();
    network_.StartServer(kFirstNetworkPort + index_,
                         {.name = FormatString("MPX Input %i", index_ + 1), .sampleRate = compositeRate_});
}

void CMpxInput::Apply(const Values& values) {
    source_ = values.source;
    gain_.SetGainDb(values.gainDb);
}

void CMpxInput::ProcessBlock(const Feeds& feeds, int32_t* composite, int frames) {
    const int samples = CMpxDecoder::kDecimation * frames;
    const int32_t* const bySource[] = {nullptr, feeds.device, feeds.sonaplex, ReadNetwork(samples)};
    const int32_t* const feed = bySource[source_];
    if (!feed) {
        std::fill_n(composite, samples, 0);
        return;
    }
    std::copy_n(feed, samples, composite);
    gain_.Process(&composite, 1, samples);
    Examine(composite, samples);
}

// Also while another source is chosen, or the senders' buffers would fill with audio that is stale when it is wanted.
// The composite travels in the left channel, at half its level.
const int32_t* CMpxInput::ReadNetwork(int samples) {
    if (network_.GetConnectionCount() == 0) return nullptr;
    int32_t *const left = fromNetwork_[0], *const right = fromNetwork_[1];
    for (int32_t* const row : {left, right}) std::fill_n(row, samples, 0);
    network_.MixAdd(left, right, samples);
    for (int i = 0; i < samples; ++i) left[i] *= 2;
    return left;
}

void CMpxInput::Examine(const int32_t* composite, int samples) {
    CGetPeak meter;
    meter.Measure(composite, samples);
    if (meter.lastPeak > peak_) peak_ = meter.lastPeak;
    if (meter.lastPeak < kLeastSignal) return;
    for (int i = 0; i < samples; ++i) pilot_.Follow(static_cast<float>(composite[i]));
    hasPilot_ = pilot_.IsLocked();
    rds_.Process(composite, compositeRate_, samples);
}

const int32_t* const* CMpxInput::Decode(bool isWanted, const int32_t* composite, int frames) {
    const bool wasDecoding = std::exchange(isDecoding_, isWanted && source_ != kOff);
    if (!isDecoding_) return nullptr;
    if (!wasDecoding) decoder_.Reset(compositeRate_);
    decoder_.SetDeEmphasis(preEmphasisUs_);
    decoder_.Process(composite, CMpxDecoder::kDecimation * frames, decoded_[0], decoded_[1]);
    return decoded_.Get();
}

void CMpxInput::UpdateStatus(int preEmphasisUs) {
    preEmphasisUs_ = preEmphasisUs;
    status_->SetValueText(nullptr, Describe(peak_.exchange(0)));
}

std::string CMpxInput::Describe(int32_t peak) const {
    if (source_ == kOff) return "Off";
    if (peak < kLeastSignal) return "No Signal";
    return FormatString("%.01f dB, %s", GainToDb(peak / double{kFullModulation}), hasPilot_ ? "Stereo" : "Mono");
}
