#include "corvex/composite/ScaPassThrough.h"

#include <algorithm>

#include "corvex/BlockLimits.h"
#include "corvex/composite/OutputRing.h"
#include "glisseo/fft/FftFilterGenerator.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr int kFilterOrder = 8;
constexpr int kMaxSamples = COutputRing::kCompositeFactor * kMaxBlockFrames;
constexpr double kHighestEdge = 0.49;  // of the rate
constexpr int32_t kLargestSample = (1 << 23) - 1;

// An upper edge below the lower one leaves no band.
FftKernel DesignBand(int lowHz, int highHz, int rate) {
    const double high = std::min<double>(highHz, kHighestEdge * rate), low = std::min<double>(lowHz, high);
    return CFFT_FilterGenMgr::GetGenerator(kFilterOrder)->DesignBandPass(low, high, rate, low < high ? 1 : 0);
}

}  // namespace

void CScaPassThrough::Declare(CNfBuilder& tree, int compositeRate) {
    static constexpr NfChoiceRow kSources[] = {{"Off", 0}, {"MPX Input 1|MPX 1", 1}, {"MPX Input 2|MPX 2", 2}};
    static constexpr NfGrayRows kWhileOff{{NfGray::Equal, "sca_source", 0}};
    static constexpr NfRow kRows[] = {
        {.key = "sca_source",
         .title = "SCA Pass-through|SCA",
         .control = nfmultistring,
         .max = 2,
         .field = NfField<&Values::source>,
         .choices = kSources,
         .set = NfFlag::BreakBefore},
        {.key = "sca_low",
         .title = "SCA From: %.0f Hz|From: %.0f Hz",
         .min = 58000,
         .max = 99000,
         .field = NfField<&Values::lowHz>,
         .gray = kWhileOff},
        {.key = "sca_high",
         .title = "SCA To: %.0f Hz|To: %.0f Hz",
         .min = 58000,
         .max = 99000,
         .field = NfField<&Values::highHz>,
         .gray = kWhileOff},
        {.key = "sca_level",
         .title = "SCA Level: %.01f dB|SCA: %.01f dB",
         .min = -300,
         .max = 60,
         .scale = 10,
         .field = NfField<&Values::levelDb>,
         .gray = kWhileOff},
    };
    compositeRate_ = compositeRate;
    designedHz_ = {Values{}.lowHz, Values{}.highHz};
    const FftKernel kernel = DesignBand(designedHz_.first, designedHz_.second, compositeRate);
    filter_.Init(kFilterOrder, kMaxSamples, 1, kernel.get(), false);
    band_.resize(kMaxSamples);
    values_.Declarer(tree).Declare(kRows);
}

void CScaPassThrough::Apply(const Values& values) {
    const std::pair bandHz{values.lowHz, values.highHz};
    if (std::exchange(designedHz_, bandHz) != bandHz) {
        filter_.SetKernel(DesignBand(values.lowHz, values.highHz, compositeRate_).get());
    }
    wantedGain_ = DbToGain(values.levelDb);
    wantedSource_ = values.source;
}

void CScaPassThrough::Process(const int32_t* const* inputs, int32_t* composite, int samples) {
    const int wantedSource = wantedSource_;
    if (gain_ == 0) source_ = wantedSource;
    if (source_ == 0) return;

    const void* const in = inputs[source_ - 1];
    void* const out = band_.data();
    filter_.Process(&in, &out, samples);
    const float begin = std::exchange(gain_, source_ == wantedSource ? wantedGain_.load() : 0);
    const float step = (gain_ - begin) / static_cast<float>(samples);
    for (int i = 0; i < samples; ++i) {
        const auto added = static_cast<int32_t>(static_cast<float>(band_[i]) * (begin + step * static_cast<float>(i)));
        composite[i] = std::clamp(composite[i] + added, -kLargestSample, kLargestSample);
    }
}
