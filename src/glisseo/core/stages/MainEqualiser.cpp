#include "glisseo/core/stages/MainEqualiser.h"

#include <algorithm>

#include "glisseo/math/ControlCurves.h"

namespace {

constexpr int kFftOrder = 10;  // the blocks of the phase-linear crossover

// Pass filters and the notch have no gain, and so shape the sound at any level.
FftEqBand GetBand(const GlisseoSettings& settings, int index) {
    const int level = settings.peqLevel[index], kind = settings.peqMode[index];
    return {.gainDb = static_cast<float>(EqGainDb(level)),
            .frequency = static_cast<float>(EqFrequencyHz(settings.peqFreq[index])),
            .bandwidth = static_cast<float>(EqOctaves(settings.peqQ[index])),
            .kind = kind,
            .enabled = !settings.peqBypass && (kind < kEqPeaking || level != kFlatEqLevel)};
}

}  // namespace

CMainEqualiser::CMainEqualiser(const CCoreContext& context) : context_(context), sections_(context.init.channels) {
    linearPhase_.InitSimple(0, context.init.channels, kFftOrder, true);
    preview_.Init(&linearPhase_, context.init.samples24);
}

void CMainEqualiser::Prepare(const GlisseoSettings& settings, const GlisseoMode& mode) {
    if (mode.latencyMode != kPhaseLinear) return;
    for (int i = 0; i < kMainEqSections; ++i) linearPhase_.bands[i] = GetBand(settings, i);
    linearPhase_.SetSampleRate(context_.format.sampleRate);
    linearPhase_.Update();
}

void CMainEqualiser::Configure() {
    const int rate = context_.format.sampleRate;
    preview_.SetMode(context_.mode.latencyMode == kPhaseLinear, rate);
    for (int i = 0; i < kMainEqSections; ++i) {
        const FftEqBand band = GetBand(context_.settings, i);
        const auto design = [&](CParametricEQ& section) {
            section.Design(band.enabled ? band.kind : kEqPeaking, band.enabled ? band.gainDb : 0, band.frequency, rate,
                           band.bandwidth);
        };
        design(preview_.sections[i]);
        for (auto& channel : sections_) {
            design(channel[i]);
            if (ringing_[i] == 0) channel[i].Reset();
        }
        shaping_[i] = band.enabled && !context_.init.voiceOver;
        if (shaping_[i]) ringing_[i] = rate;
    }
}

int CMainEqualiser::OnXover(const CXover_CallbackRecord& record) {
    const bool isLinearPhase = record.callbackType == kLinearPhase;
    if (record.kind == CXover_CallbackRecord::kLatency) return isLinearPhase ? 1 << kFftOrder : 0;
    if (record.kind != CXover_CallbackRecord::kInput) return 0;
    if (isLinearPhase) {
        linearPhase_.ProcessChannelFloat(record.samples, record.channel, record.count);
        return 0;
    }
    for (int i = 0; i < kMainEqSections; ++i)
        if (ringing_[i] > 0) sections_[record.channel][i].ProcessFloat(record.samples, record.count);
    return 0;
}

void CMainEqualiser::FinishBlock(int count) {
    for (int i = 0; i < kMainEqSections; ++i)
        if (!shaping_[i]) ringing_[i] = std::max(ringing_[i] - count, 0);
    preview_.Run(count, *this);
}

void CMainEqualiser::OnPeqPreview(const float* samples, int count, int /*sampleRate*/) {
    context_.Raise({.code = GlisseoCoreEvent::kPeqPreview, .samples = count, .channels = 1, .preview = samples});
}
