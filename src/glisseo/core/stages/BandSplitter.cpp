#include "glisseo/core/stages/BandSplitter.h"

#include <cmath>
#include <utility>

CBandSplitter::CBandSplitter(const CCoreContext& context, CMainEqualiser& equaliser)
    : context_(context), channels_(context.init.channels) {
    for (int c = 0; c < context.init.channels; ++c) {
        Channel& channel = channels_[c];
        channel.phaseLinear.SetEngineOption(context.init.crossoverOption);
        channel.phaseLinear.SetCallback(&equaliser, CMainEqualiser::kLinearPhase, c);
        channel.phaseLinear.Init(context.init.maxBlock);
        channel.lowLatency.SetCallback(&equaliser, CMainEqualiser::kRecursive, c);
        channel.lowLatency.Init(context.init.maxBlock);
    }
}

void CBandSplitter::SetFormat() {
    // At an unusual rate this designs the filters for all band counts, so that the audio thread need not.
    for (Channel& channel : channels_) channel.phaseLinear.SetBands(context_.GetBands(), context_.format.sampleRate);
    for (CVantorWidener& widener : wideners_) widener.Init(context_.format.sampleRate, context_.init.samples24);
}

const CXoverTemplate& CBandSplitter::Select(const Channel& channel, int latencyMode) {
    if (latencyMode == kPhaseLinear) return channel.phaseLinear;
    return channel.lowLatency;
}

CXoverTemplate& CBandSplitter::GetActive(Channel& channel) const {
    if (latencyMode_ == kPhaseLinear) return channel.phaseLinear;
    return channel.lowLatency;
}

void CBandSplitter::Configure() {
    const int bands = context_.GetBands();
    const bool otherKind = std::exchange(latencyMode_, context_.mode.latencyMode) != context_.mode.latencyMode;
    if (otherKind || GetCrossover().GetBandCount() != bands) Reset();
    for (Channel& channel : channels_) GetActive(channel).SetBands(bands, context_.format.sampleRate);
    for (int band = 0; band < kCoreBands; ++band) wideners_[band].ApplySettings(context_.settings.stereoEnhancer[band]);
}

void CBandSplitter::Reset() {
    for (Channel& channel : channels_) GetActive(channel).NotifyCallback(0);
}

int CBandSplitter::GetLatency(int latencyMode) const {
    return Select(channels_.front(), latencyMode).GetLatency();
}

void CBandSplitter::Process(const int32_t* const* in, CoreBlock& block) {
    for (int c = 0; c < context_.GetChannels(); ++c)
        GetActive(channels_[c]).ProcessInt(in[c], block.GetBandsOf(c).data(), block.count);
    context_.Mark("Core Stage1 PostXO");
    if (context_.GetChannels() == 2) ShapeImage(block);
    context_.Mark("Core Stage1 PostWidener");
}

bool CBandSplitter::IsWidened(int band) const {
    return context_.init.stereoEnhancerAvailable && context_.settings.stereoEnhancerEnable &&
           band >= context_.GetBassBands() && band < context_.GetBands();
}

void CBandSplitter::ShapeImage(CoreBlock& block) {
    for (int band = 0; band < context_.GetBands(); ++band) {
        const CChannelRows& rows = block.bands[band];
        if (context_.mode.monoMixBass && band < context_.GetBassBands())
            for (int i = 0; i < block.count; ++i)
                rows[0][i] = rows[1][i] = static_cast<int32_t>((int64_t{rows[0][i]} + rows[1][i]) >> 1);
        if (IsWidened(band)) wideners_[band].Process(rows.Get(), block.count);
    }
}

void CBandSplitter::FillMeters(glisseoMeterDataTag& record) const {
    constexpr double kStepsPerDecade = 1000 / 0.9;
    for (int band = 0; band < kCoreBands; ++band) {
        if (!IsWidened(band)) continue;
        record.stereoEnhancerMask |= 1 << band;
        if (context_.IsResting()) continue;
        const double gain = static_cast<double>(wideners_[band].GetGain()) / kUnityGain;
        record.stereoEnhancer[band] = static_cast<int16_t>(std::log10(gain) * kStepsPerDecade);
    }
}
