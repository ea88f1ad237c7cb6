#include "glisseo/core/stages/MainEqualiser.h"

#include <algorithm>
#include <cmath>

#include "glisseo/math/ControlCurves.h"

namespace {

constexpr int kFftOrder = 10;  // the blocks of the phase-linear crossover

constexpr float kGlideSamples = 1024;  // time constant
constexpr int kGlidePiece = 16;        // samples that are played with one shape; a longer step would click

FftEqBand GetBand(const GlisseoSettings& settings, int index) {
    const bool isFlat = settings.peqBypass || (settings.peqLevel[index] == kFlatEqLevel &&
                                               settings.peqMode[index] >= kEqPeaking);  // pass filters have no gain
    return {.gainDb = isFlat ? 0 : static_cast<float>(EqGainDb(settings.peqLevel[index])),
            .frequency = static_cast<float>(EqFrequencyHz(settings.peqFreq[index])),
            .bandwidth = static_cast<float>(EqOctaves(settings.peqQ[index])),
            .kind = settings.peqBypass ? int{kEqPeaking} : settings.peqMode[index],
            .enabled = !isFlat};
}

FftEqBand Approach(const FftEqBand& from, const FftEqBand& to, int samples) {
    const float share = 1 - std::exp(-static_cast<float>(samples) / kGlideSamples);
    const float decibels = to.gainDb - from.gainDb, octaves = std::log2(to.frequency / from.frequency),
                width = to.bandwidth - from.bandwidth;
    if (std::max({std::abs(decibels), std::abs(octaves), std::abs(width)}) < 0.005f) return to;
    return {.gainDb = from.gainDb + decibels * share,
            .frequency = from.frequency * std::exp2(octaves * share),
            .bandwidth = from.bandwidth + width * share,
            .kind = to.kind,
            .enabled = from.enabled || to.enabled};
}

void Shape(CParametricEQ& filter, const FftEqBand& band, int rate) {
    filter.Design(band.kind, band.gainDb, band.frequency, rate, band.bandwidth);
}

}  // namespace

CMainEqualiser::CMainEqualiser(const CCoreContext& context) : context_(context) {
    for (Section& section : sections_) section.channels.resize(context.init.channels);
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
    preview_.SetMode(context_.mode.latencyMode == kPhaseLinear, context_.format.sampleRate);
    for (int i = 0; i < kMainEqSections; ++i) {
        Section& section = sections_[i];
        section.wanted = GetBand(context_.settings, i);
        if (section.wanted.kind != section.present.kind) Design(i, section.wanted);
    }
}

void CMainEqualiser::Settle() {
    for (int i = 0; i < kMainEqSections; ++i) Design(i, sections_[i].wanted);
}

void CMainEqualiser::Design(int index, const FftEqBand& band) {
    const int rate = context_.format.sampleRate;
    Section& section = sections_[index];
    section.present = band;
    Shape(preview_.sections[index], band, rate);
    for (CParametricEQ& channel : section.channels) {
        Shape(channel, band, rate);
        if (section.ringing == 0) channel.Reset();
    }
    if (band.enabled && !context_.init.voiceOver) section.ringing = rate;
}

int CMainEqualiser::OnXover(const CXover_CallbackRecord& record) {
    const bool isLinearPhase = record.callbackType == kLinearPhase;
    if (record.kind == CXover_CallbackRecord::kLatency) return isLinearPhase ? 1 << kFftOrder : 0;
    if (record.kind != CXover_CallbackRecord::kInput) return 0;
    if (isLinearPhase) {
        linearPhase_.ProcessChannelFloat(record.samples, record.channel, record.count);
        return 0;
    }
    for (Section& section : sections_)
        if (section.ringing > 0) ProcessChannel(section, record.channel, record.samples, record.count);
    return 0;
}

// Each channel glides from the shape that the block began with to the one that FinishBlock gives them all.
void CMainEqualiser::ProcessChannel(Section& section, int channel, float* samples, int count) const {
    CParametricEQ& filter = section.channels[channel];
    for (FftEqBand band = section.present; band != section.wanted && count > kGlidePiece;) {
        filter.ProcessFloat(samples, kGlidePiece);
        samples += kGlidePiece;
        count -= kGlidePiece;
        band = Approach(band, section.wanted, kGlidePiece);
        Shape(filter, band, context_.format.sampleRate);
    }
    filter.ProcessFloat(samples, count);
}

void CMainEqualiser::FinishBlock(int count) {
    for (int i = 0; i < kMainEqSections; ++i) {
        Section& section = sections_[i];
        // A flat section was skipped. It must hold the signal before it leaves 0 dB, so it begins with the next block.
        const bool isWaking = section.ringing == 0 && section.wanted.enabled && !context_.init.voiceOver;
        if (section.present != section.wanted)
            Design(i, Approach(section.present, section.wanted, isWaking ? 0 : count));
        if (!section.present.enabled) section.ringing = std::max(section.ringing - count, 0);
    }
    preview_.Run(count, *this);
}

void CMainEqualiser::OnPeqPreview(const float* samples, int count, int /*sampleRate*/) {
    context_.Raise({.code = GlisseoCoreEvent::kPeqPreview, .samples = count, .channels = 1, .preview = samples});
}
