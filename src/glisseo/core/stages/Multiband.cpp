#include "glisseo/core/stages/Multiband.h"

#include <algorithm>
#include <span>

#include "glisseo/math/ControlCurves.h"
#include "glisseo/math/SampleConversion.h"

namespace {

struct LowPass {
    static constexpr int kOrder = 4;
    BiquadRow numerators[2], denominators[2];
};

constexpr LowPass kTopKey44100{{{0.3740825, 0, 0, 1, 1.916825, 1}, {0.8433944, 0, 0, 1, 1.646061, 1}},
                               {{1, 0, 0, 1, 0.3709596, 0.2730393}, {1, 0, 0, 1, 1.212729, 0.8623383}}};
constexpr LowPass kTopKey48000{{{0.3095581, 0, 0, 1, 1.870425, 1}, {0.7976966, 0, 0, 1, 1.469086, 1}},
                               {{1, 0, 0, 1, 0.09069851, 0.2536157}, {1, 0, 0, 1, 0.9228259, 0.8444523}}};

}  // namespace

CMultiband::CMultiband(const CCoreContext& context)
    : context_(context), key_(context.init.channels, context.init.maxBlock), topKeyFilters_(context.init.channels) {
    for (int band = 0; band < kCoreBands; ++band) bands_.emplace_back(context, band);
}

void CMultiband::SetFormat() {
    const LowPass& lowPass = context_.format.sampleRate == 44100 ? kTopKey44100 : kTopKey48000;
    for (CMultiBiquad& filter : topKeyFilters_)
        filter.Load(lowPass.denominators, lowPass.numerators, 1, LowPass::kOrder);
}

void CMultiband::Configure(const CXoverTemplate& crossover) {
    for (int band = 0; band < context_.GetBands(); ++band) bands_[band].Configure(crossover.GetBandLevelFactor(band));
    ConfigureLfeAgc(crossover.GetBandLevelFactor(0));
    bassEnhancementGain_ = TruncateToInt32(256 * GainSteps(context_.mode.bassEnhancementLevel));
    voiceGain_.Set(TruncateToInt32(1024 * GainSteps(context_.settings.voiceoverMixGain)));
}

// As the lowest band's AGC, with twice its target and no gain.
void CMultiband::ConfigureLfeAgc(int levelFactor) {
    const GlisseoSettings& settings = context_.settings;
    lfeAgc_.SetReleaseShape(settings.mbagcProgressive);
    lfeAgc_.attack = context_.AttackToCoef(static_cast<uint8_t>(settings.mbagcAtk[0]));
    lfeAgc_.release = context_.ReleaseToCoef(static_cast<uint8_t>(settings.mbagcRel[0]));
    lfeAgc_.threshold =
        TruncateToInt32(levelFactor * context_.sampleScale * GainSteps(100 - settings.mbagcThreshold[0]));
    lfeAgc_.SetRatio(CCoreContext::PercentToRatio(static_cast<uint8_t>(settings.mbagcRatio)));
    lfeAgc_.SetBelowRatio(CCoreContext::PercentToRatio(static_cast<uint8_t>(settings.ratioAboveThresh[0])));
    lfeAgc_.belowUnityRatio = settings.infRatioAboveThresh[0] != 0;
}

void CMultiband::ResetLimiters() {
    for (CBandDynamics& band : bands_) band.ResetLimiters();
}

void CMultiband::ResetGains() {
    for (CBandDynamics& band : bands_) band.ResetGains();
    lfeAgc_.gainState = kUnityGain;
}

void CMultiband::CopyGainStates(const CMultiband& other) {
    for (int band = 0; band < kCoreBands; ++band) bands_[band].CopyGainStates(other.bands_[band]);
}

int CMultiband::GetLatency(const GlisseoMode& mode) const {
    return mode.multibandLimiters && !context_.init.voiceOver ? CBandDynamics::GetLimiterDelay(mode.latencyMode) : 0;
}

void CMultiband::Process(const CoreBlock& block) {
    const std::span bands = std::span(bands_).first(context_.GetBands());
    const bool surround = context_.GetChannels() >= kSurroundChannels;
    if (context_.init.voiceOver) {
        for (CBandDynamics& band : bands) band.Duck(block);
        context_.MarkStage2("Core Stage2 MbAgc+MbComp");
        if (surround) RideLfe(block);
        context_.MarkStage2("Core Stage2 LfeAgc");
        MixVoiceIn(block);
        context_.MarkStage2("Core Stage2 MbLim");
        return;
    }
    if (surround) EnhanceBass(block);
    context_.MarkStage2("Core Stage2 BassEnhancement");
    if (context_.settings.ngRange != 0)
        for (CBandDynamics& band : bands) band.Expand(block);
    context_.MarkStage2("Core Stage2 NoiseGate");
    for (int band = 0; band < context_.GetBands(); ++band) RideGain(band, block);
    context_.MarkStage2("Core Stage2 MbAgc+MbComp");
    if (surround) RideLfe(block);
    context_.MarkStage2("Core Stage2 LfeAgc");
    if (context_.mode.multibandLimiters)
        for (CBandDynamics& band : bands) band.Limit(block);
    context_.MarkStage2("Core Stage2 MbLim");
    if (!context_.settings.bassClipperEnable)
        for (CBandDynamics& band : bands.first(kSoftClippedBands)) band.SoftClip(block);
    context_.MarkStage2("Core Stage2 SoftClip");
}

void CMultiband::EnhanceBass(const CoreBlock& block) {
    for (const CChannelRows& rows : std::span(block.bands).first(2)) {
        if (context_.mode.bassEnhancement == kBassToLfe) AddOtherChannels(rows, kLfeChannel, block.count);
        if (context_.mode.bassEnhancement == kBassToFront)
            for (const int front : {0, 1}) AddOtherChannels(rows, front, block.count);
    }
}

void CMultiband::AddOtherChannels(const CChannelRows& rows, int target, int count) const {
    const bool firstSixOnly = context_.GetChannels() == kCoreChannels && context_.format.eightAsSix;
    const int channels = firstSixOnly ? kSurroundChannels : context_.GetChannels();
    for (int i = 0; i < count; ++i) {
        int64_t others = 0;
        for (int c = 0; c < channels; ++c) others += c == target ? 0 : rows[c][i];
        rows[target][i] = ClampToInt32(rows[target][i] + (others * bassEnhancementGain_ >> 12));
    }
}

void CMultiband::RideGain(int band, const CoreBlock& block) {
    const CChannelRows& rows = block.bands[band];
    if (band == context_.GetBands() - 1)
        for (int c = 0; c < context_.GetChannels(); ++c) topKeyFilters_[c].Process(rows[c], key_[c], block.count);
    else
        CopyRows(rows.Get(), key_.Get(), context_.GetChannels(), block.count);
    bands_[band].RideGain(block, key_.Get());
}

void CMultiband::RideLfe(const CoreBlock& block) {
    const auto lfe = block.GetBandsOf(kLfeChannel);
    AddSamples(lfe[0], lfe[1], key_[0], block.count);
    lfeAgc_.Process(lfe.data(), lfe.data(), key_.Get(), 2, block.count, 1);
}

// The lower channels get the ducked programme with the voice, the upper ones the same without it.
void CMultiband::MixVoiceIn(const CoreBlock& block) {
    const int half = context_.GetChannels() / 2;
    for (const CChannelRows& rows : std::span(block.bands).first(context_.GetBands())) {
        CopyRows(rows.Get() + half, key_.Get(), half, block.count);
        CopyRows(rows.Get(), rows.Get() + half, half, block.count);
        for (int c = 0; c < half; ++c) voiceGain_.AddScaled(key_[c], rows[c], block.count);
    }
    voiceGain_.Advance(block.count);
}

void CMultiband::FillMeters(glisseoMeterDataTag& record) {
    for (int band = 0; band < context_.GetBands(); ++band) bands_[band].FillMeters(record);
}
