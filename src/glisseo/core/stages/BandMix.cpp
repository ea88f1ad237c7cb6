#include "glisseo/core/stages/BandMix.h"

#include "glisseo/math/ControlCurves.h"
#include "glisseo/math/SampleConversion.h"

CBandMix::CBandMix(const CCoreContext& context, CWidebandStage& wb2, CWidebandStage& wb3)
    : context_(context),
      wb2_(wb2),
      wb3_(wb3),
      low_(context.init.channels, context.init.maxBlock),
      high_(context.init.channels, context.init.maxBlock),
      key_(context.init.channels, context.init.maxBlock) {}

void CBandMix::Configure() {
    const int top = context_.GetBands() - 1;
    for (int band = 0; band <= top; ++band) {
        // The tilt makes the low-latency crossover sound like the phase-linear one.
        const double tilt = context_.mode.latencyMode == kPhaseLinear ? 1 : band == top ? 0.95 : 1.05;
        const double gain = GainSteps(context_.settings.outmix[band] - 50) * tilt;
        mixer_.SetGain(band, TruncateToInt32(gain * CMultibandMixer::kUnity));
    }
}

void CBandMix::Process(const CoreBlock& block) {
    CompressBass(wb2_, block);
    context_.MarkStage2("Core Stage1 BassCompWB2");
    CompressBass(wb3_, block);
    context_.MarkStage2("Core Stage1 BassCompWB3");

    const int lowBands = (context_.GetBands() + 1) / 2;
    Mix(block, 0, lowBands, low_);
    Mix(block, lowBands, context_.GetBands(), high_);
    mixer_.Advance(block.count);
    context_.MarkStage2("Core Stage1 Mix2b");

    CompressParts(wb2_, block);
    context_.MarkStage2("Core Stage1 PostMB-WB2");
    CompressParts(wb3_, block);
    context_.MarkStage2("Core Stage1 PostMB-WB3");

    for (int band = 0; band < kCoreBands; ++band)
        context_.Raise(
            {.code = GlisseoCoreEvent::kBand, .a = block.bands[band].Get(), .samples = block.count, .index = band});
    context_.MarkStage2("Core Stage1 PostMbCompCB");
}

void CBandMix::Mix(const CoreBlock& block, int firstBand, int endBand, const CChannelRows& sums) const {
    for (int c = 0; c < context_.GetChannels(); ++c)
        mixer_.Mix(block.GetBandsOf(c).data(), sums[c], firstBand, endBand, block.count);
}

// --- Idle: no program switches WB2 and WB3 on ---

void CBandMix::CompressBass(CWidebandStage& compressor, const CoreBlock& block) {
    if (!compressor.IsAt(kBassOnly) && !compressor.IsAt(kBassWideband)) return;
    const int bassBands = context_.GetBassBands();
    Mix(block, 0, compressor.IsAt(kBassOnly) ? bassBands : context_.GetBands(), key_);
    compressor.Compress(block.bands[0].Get(), bassBands == 2 ? block.bands[1].Get() : nullptr, key_.Get(), block);
}

void CBandMix::CompressParts(CWidebandStage& compressor, const CoreBlock& block) {
    if (!compressor.IsAt(kPostMultiband)) return;
    for (int c = 0; c < context_.GetChannels(); ++c) AddSamples(low_[c], high_[c], key_[c], block.count);
    compressor.Compress(low_.Get(), high_.Get(), key_.Get(), block);
}
