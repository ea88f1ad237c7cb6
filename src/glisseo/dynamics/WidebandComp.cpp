#include "glisseo/dynamics/WidebandComp.h"

#include <algorithm>
#include <cmath>

#include "glisseo/equaliser/EqKind.h"
#include "glisseo/math/ControlCurves.h"
#include "glisseo/math/SampleConversion.h"

namespace {

constexpr int kLongestDelay = 4096;  // samples
constexpr int kNoiseRows = 10;

}  // namespace

void CWidebandComp::Init(int channels, int maximumBlock) {
    channels_ = std::vector<Channel>(static_cast<size_t>(std::clamp(channels, 1, kMaxChannels)));
    for (Channel& channel : channels_) channel.delay.SetSize(kLongestDelay);
    previewFloats_.resize(static_cast<size_t>(maximumBlock));
    previewSamples_.resize(static_cast<size_t>(maximumBlock));
    noise_.Init(kNoiseRows);
    agc_.belowUnityRatio = false;
    agc_.ResetGain();
    settings_ = {};
    gate_.Reset();
    Design();
}

void CWidebandComp::ApplySettings(const WidebandCompSettings& settings) {
    if (settings == settings_) return;
    // 1 while the side chain is delayed, -1 while the audio is. A line that was idle or had the other signal holds old
    // sound.
    const auto delayed = [](const WidebandCompSettings& each) {
        return each.enable == 0 ? 0 : (each.sidechainDelay > 0) - (each.sidechainDelay < 0);
    };
    if (delayed(settings) != delayed(settings_))
        for (Channel& channel : channels_) channel.delay.SetResetFlag();
    settings_ = settings;
    Design();
}

void CWidebandComp::SetSampleRate(int rate) {
    if (rate == sampleRate_) return;
    sampleRate_ = rate;
    Design();
}

void CWidebandComp::SetLevelScale(float scale) {
    levelScale_ = scale;
    Design();
}

void CWidebandComp::SetSamples24(bool on) {
    samples24_ = on;
    Design();
}

void CWidebandComp::DesignEqualiser(EqSections& sections) const {
    sections.back().Design(kEqHighPass, 0, kLowestHeardHz, sampleRate_, kButterworthOctaves);
    for (size_t i = 0; i < settings_.peqMode.size(); ++i)
        sections[i].Design(settings_.peqMode[i], EqGainDb(settings_.peqLevel[i]), EqFrequencyHz(settings_.peqFreq[i]),
                           sampleRate_, EqOctaves(settings_.peqQ[i]));
}

void CWidebandComp::Design() {
    const int delay = std::abs(settings_.sidechainDelay) * sampleRate_ / 1000;
    for (Channel& channel : channels_) {
        DesignEqualiser(channel.equaliser);
        channel.delay.SetDelay(delay);
    }
    DesignEqualiser(previewEqualiser_);

    agc_.attack = AttackToCoef(static_cast<uint8_t>(settings_.atk));
    agc_.release = ReleaseToCoef(static_cast<uint8_t>(settings_.rel));
    agc_.SetReleaseShape(settings_.progressive);
    agc_.maximumGain = TruncateToInt32(GainSteps(settings_.range) * kUnityGain);
    agc_.gainFloor = TruncateToInt32(kUnityGain / GainSteps(settings_.maxgr));
    agc_.SetRatio(PercentToRatio(static_cast<uint8_t>(settings_.ratio)));
    agc_.threshold = TruncateToInt32(GainSteps(settings_.threshold) * levelScale_ * 4096);

    gate_.SetThresholds(settings_.gatingThreshold, settings_.freezeThreshold, samples24_);
}

void CWidebandComp::Process(int32_t* const* audio, int32_t* const* sideChain, int count, int sideChainChannels,
                            int audioChannels, int32_t gateLevel, int holdLength) {
    if (settings_.enable == 0) return;
    const int lines = static_cast<int>(channels_.size());
    sideChainChannels = std::min(sideChainChannels, lines);
    audioChannels = std::min(audioChannels, lines);
    agc_.gateMode = gate_.Update(gateLevel, count, holdLength);

    for (int k = 0; k < sideChainChannels; ++k)
        for (CParametricEQ& section : channels_[static_cast<size_t>(k)].equaliser)
            section.ProcessInt(sideChain[k], count);

    int32_t* const* const delayed = settings_.sidechainDelay > 0 ? sideChain : audio;
    const int delayedChannels = settings_.sidechainDelay > 0 ? sideChainChannels : audioChannels;
    if (settings_.sidechainDelay != 0)
        for (int k = 0; k < delayedChannels; ++k)
            channels_[static_cast<size_t>(k)].delay.ProcessInPlace(delayed[k], count);

    if (listener_)
        listener_->OnWidebandComp(*this,
                                  {sideChain, WidebandCompSignal::kSideChain, count, sideChainChannels, audioChannels});
    agc_.Process(audio, settings_.bypass ? nullptr : audio, sideChain, audioChannels, count, sideChainChannels);
}

void CWidebandComp::RunPreview(int count) {
    if (!preview || !listener_) return;
    count = std::min(count, static_cast<int>(previewFloats_.size()));
    const float level = samples24_ ? 192.0f : 0.75f;
    for (int i = 0; i < count; ++i) previewFloats_[static_cast<size_t>(i)] = noise_.Next() * level;
    for (CParametricEQ& section : previewEqualiser_) section.ProcessFloat(previewFloats_.data(), count);
    FloatToInt(previewFloats_.data(), previewSamples_.data(), count, 32767);
    int32_t* const channel = previewSamples_.data();
    listener_->OnWidebandComp(*this, {&channel, WidebandCompSignal::kPreview, count, 1, 1});
}

void CWidebandComp::ResetState() {
    for (Channel& channel : channels_) channel.delay.SetResetFlag();
    agc_.ResetGain();
}

WidebandCompStatus CWidebandComp::GetStatus() const {
    uint16_t reduction = 0, maximum = 0xFFFF;
    if (settings_.enable != 0) {
        const double maximumGain = agc_.GetMaximumOutputGain();
        reduction = ClampU16(TruncateToInt32(SafeLog10(agc_.GetLastGain() / (maximumGain + 0.01)) * -140 * 256));
        maximum = ClampU16(TruncateToInt32(std::log10(maximumGain * 0x1p-25) * -106.301699 * 256 - 1));
    }
    return {static_cast<uint8_t>(settings_.enable),
            static_cast<uint8_t>(settings_.bypass),
            reduction,
            maximum,
            static_cast<uint8_t>(reduction >> 8),
            static_cast<uint8_t>(maximum >> 8),
            static_cast<uint8_t>(agc_.gateMode)};
}
