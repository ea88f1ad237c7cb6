#include "glisseo/core/stages/InputSection.h"

#include <cmath>

#include "glisseo/equaliser/EqKind.h"
#include "glisseo/math/ControlCurves.h"

CInputSection::CInputSection(const CCoreContext& context, CWidebandStage& wb1, CWidebandStage& wb2)
    : context_(context),
      wb1_(wb1),
      wb2_(wb2),
      programme_(context.init.channels, context.init.maxBlock),
      sideChain_(context.init.channels, context.init.maxBlock),
      equalisers_(context.init.channels) {
    constexpr int kNoiseRows = 10;
    previewNoise_.Init(kNoiseRows);
    voiceOverAgc_.belowUnityRatio = false;
    if (const int32_t first = context.init.newAgcOption; first != 0)
        agc_.gain = agc_.resetGain = first == -1 ? agc_.maximumGain : first;
}

void CInputSection::Configure() {
    const GlisseoSettings& settings = context_.settings;
    const int32_t target = TruncateToInt32(std::exp2(0.03 * settings.inagcThreshold) * context_.sampleScale * 2000);
    const float ratio = CCoreContext::PercentToRatio(static_cast<uint8_t>(settings.inagcRatio));

    agc_.maximumGain = TruncateToInt32(std::exp2(0.06 * settings.inagcRange) * kUnityGain);
    agc_.SetRatio(ratio);
    agc_.targetLevel = target;
    agc_.fallSpeed = context_.AttackToCoefFine(settings.inagcAttack);
    agc_.riseSpeed = context_.ReleaseToCoefFine(settings.inagcRelease);

    voiceOverAgc_.SetRatio(ratio);
    voiceOverAgc_.threshold = target;
    voiceOverAgc_.attack = context_.AttackToCoef(static_cast<uint8_t>(std::max<int>(settings.inagcAttack, 0)));
    voiceOverAgc_.release = context_.ReleaseToCoef(static_cast<uint8_t>(std::max<int>(settings.inagcRelease, 0)));

    agcGate_.SetThresholds(settings.gatingThreshold, settings.freezeThreshold, context_.init.samples24);
    multibandGate_.SetThresholds(settings.mbGatingThreshold, settings.freezeThreshold, context_.init.samples24);

    for (SideChainEq& equaliser : equalisers_) Design(equaliser);
    Design(previewEqualiser_);
}

void CInputSection::Design(SideChainEq& equaliser) const {
    const GlisseoSettings& settings = context_.settings;
    equaliser.back().Design(kEqHighPass, 0, kLowestHeardHz, context_.format.sampleRate, kButterworthOctaves);
    for (int i = 0; i < kSideChainEqSections; ++i)
        equaliser[i].Design(settings.agcPeqMode[i], EqGainDb(settings.agcPeqLevel[i]),
                            EqFrequencyHz(settings.agcPeqFreq[i]), context_.format.sampleRate,
                            EqOctaves(settings.agcPeqQ[i]));
}

void CInputSection::ResetGains() {
    voiceOverAgc_.gainState = kUnityGain;
    agc_.Reset();
    agcGate_.Reset();
    multibandGate_.Reset();
}

void CInputSection::CopyGainStates(const CInputSection& other) {
    agc_.gain = other.agc_.gain;
    voiceOverAgc_.gainState = other.voiceOverAgc_.gainState;
}

int32_t* const* CInputSection::Process(const int32_t* const* in, CoreBlock& block) {
    const int count = block.count, holdLength = context_.GetGateHoldLength();
    voiceOverAgc_.gateMode = agc_.gateMode = agcGate_.Update(block.inputPeak, count, holdLength);
    block.multibandGate = multibandGate_.Update(block.inputPeak, count, holdLength);

    context_.Mark("Core Stage1 PreNoiseMaker");
    for (int c = 0; c < context_.GetChannels(); ++c) noiseMaker_.AddNoise(in[c], programme_[c], 1, count);
    context_.Mark("Core Stage1 PostNoiseMaker");
    context_.Raise({.code = GlisseoCoreEvent::kInput, .a = programme_.Get(), .samples = count});
    context_.Mark("Core Stage1 PostNoiseMakerCB");

    if (wb2_.IsAt(kPreAgc)) Compress(wb2_, block);
    context_.Mark("Core Stage1 PostWB2-PreAGC");
    if (previewWanted_) RunPreview(count);
    context_.Mark("Core Stage1 PostAgcPreview");
    if (context_.init.voiceOver)
        Duck(count);
    else
        RideGain(count);
    block.inverseAgcGain = agc_.GetInverseGain();
    context_.Mark("Core Stage1 PostAGC");
    if (!context_.init.voiceOver && !wb1_.IsAt(kWidebandOff)) Compress(wb1_, block);
    context_.Mark("Core Stage1 PostWB1");
    if (wb2_.IsAt(kPreMultiband)) Compress(wb2_, block);
    context_.Mark("Core Stage1 PostWB2");
    return programme_.Get();
}

void CInputSection::RunPreview(int count) {
    const double level = context_.sampleScale * 24575.25;
    for (int i = 0; i < count; ++i) sideChain_[0][i] = TruncateToInt32(previewNoise_.Next() * level);
    for (CParametricEQ& section : previewEqualiser_) section.ProcessInt(sideChain_[0], count);
    context_.Raise({.code = GlisseoCoreEvent::kAgcPreview, .a = sideChain_.Get(), .samples = count, .channels = 1});
}

void CInputSection::MakeSideChain(const int32_t* const* source, int channels, int count) {
    CopyRows(source, sideChain_.Get(), channels, count);
    for (int c = 0; c < channels; ++c)
        for (CParametricEQ& section : equalisers_[c]) section.ProcessInt(sideChain_[c], count);
}

void CInputSection::RideGain(int count) {
    MakeSideChain(programme_.Get(), context_.GetChannels(), count);
    context_.Raise({.code = GlisseoCoreEvent::kAgcSideChain, .a = sideChain_.Get(), .samples = count});
    agc_.Process(programme_.Get(), programme_.Get(), sideChain_.Get(), context_.GetChannels(), count);
}

void CInputSection::Duck(int count) {
    const int ducked = context_.GetChannels() / 2;
    MakeSideChain(programme_.Get() + ducked, ducked, count);
    voiceOverAgc_.Process(programme_.Get(), programme_.Get(), sideChain_.Get(), ducked, count);
}

void CInputSection::Compress(CWidebandStage& compressor, CoreBlock& block) {
    CopyRows(programme_.Get(), sideChain_.Get(), context_.GetChannels(), block.count);
    compressor.Compress(programme_.Get(), nullptr, sideChain_.Get(), block);
    if (!compressor.GetSettings().sidechainListen || block.route == CoreBlock::kSideChain) return;
    CopyRows(sideChain_.Get(), block.dry.Get(), context_.GetChannels(), block.count);
    block.route = CoreBlock::kSideChain;
}

void CInputSection::FillMeters(glisseoMeterDataTag& record) const {
    constexpr auto ToWord = CCommonCoreFunctions::ClampU16;
    if (context_.init.voiceOver) {
        record.inputTotal = ToWord(ReductionWord(voiceOverAgc_.GetLastGain(), voiceOverAgc_.GetMaximumOutputGain()));
        record.inputRange = RangeWord(voiceOverAgc_.GetMaximumOutputGain());
        return;
    }
    const WidebandCompStatus &wb1 = record.wb[0], &wb2 = record.wb[1];
    const int32_t agc = ToWord(ReductionWord(agc_.GetMappedGain(), agc_.GetMappedMaximumGain()));
    record.preAgc = wb2_.IsAt(kPreAgc) ? wb2.reductionWord : 0;
    record.inputAgc = ToWord(record.preAgc + agc);
    record.inputWithWb1 = ToWord(record.inputAgc + wb1.reductionWord);
    record.inputTotal = ToWord(record.inputWithWb1 + (wb2_.IsAt(kPreMultiband) ? wb2.reductionWord : 0));

    record.inputRange = ToWord(RangeWord(agc_.GetMappedMaximumGain()) + wb1.maximumGainWord - kNoRangeWord);
    if (wb2_.IsAt(kPreAgc)) record.inputRange = ToWord(record.inputRange + wb2.maximumGainWord - kNoRangeWord);
    record.inputAgcGate = static_cast<uint8_t>(agc_.gateMode);
}
