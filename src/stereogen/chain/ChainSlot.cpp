#include "stereogen/chain/ChainSlot.h"

#include <algorithm>
#include <cmath>

#include "nfcommonlib/data/numbers/NextRandom.h"
#include "stereogen/clip/rf/BlockPart.h"
#include "stereogen/settings/QuadratureUse.h"

namespace {

constexpr int kRowFloats = ScratchPool::kRowFloats;

constexpr float kLowPassHz = 16400, kHighPassHz = 30;
constexpr float kIncomingGain = 1.125f;
constexpr float kLargestSample = 4e27f;

}  // namespace

ChainSlot::ChainSlot(FrameworkBlock& framework_block, ChainMemory& chain_memory)
    : block(framework_block), memory(chain_memory) {}

// Noise far below everything, the same for each run of the programme, keeps the modules away from exact silence.
void ChainSlot::AddNoiseFloor() {
    uint32_t random = block.number * 2654435761u + 1;
    for (int i = 0; i < length(); ++i) {
        random = NextRandom(random);
        const float noise = static_cast<float>(random >> 16) * 1.5258789e-14f;
        rows()[i] += noise;
        rows()[i + kRowFloats] += noise;
    }
}

// A steep high-pass smears a little into other frequencies. That is found by comparing with a copy, and taken out.
// Without the high-pass there is nothing to find, and the comparison only rounds. It stays, since the composite is to
// be the same, sample for sample, from one version to the next.
void ChainSlot::LowPass() {
    const ScratchBuffer incoming(block.pool, "incoming_copy");
    if (incoming) std::copy_n(rows(), 2 * kRowFloats, incoming.get());
    FilterBand(rows(),
               {.cut_off_hz = kLowPassHz, .high_pass_hz = kHighPassHz, .hp_on = settings.mode.high_pass_filter});
    if (!incoming) return;
    FilterBand(incoming.get(), {.cut_off_hz = kLowPassHz});
    for (int i = 0; i < 2 * kRowFloats; ++i) incoming.get()[i] *= kIncomingGain;
    clip.spectral_pass(block.record, rows(), incoming.get(), {.level_1 = 1, .level_block = 1.125f, .level_2 = 1.25f});
}

void ChainSlot::PreEmphasise() {
    if (settings.pre_emphasis.mode == EmphasisSettings::kNone) return;
    pre_emphasis.sample_rate = block.record.sample_rate;
    pre_emphasis.set_fft_order(block.record.fft_order);
    pre_emphasis.compute_response();
    for (const int row : {0, kRowFloats}) pre_emphasis.filter_channel(rows() + row, rows() + row);
}

void ChainSlot::CorrectPhase() {
    if (settings.phase_correction.on) phase_correction.process(block.record, rows());
}

void ChainSlot::ClipComposite() {
    clip.top_frequency = kLowPassHz;
    clip.pre_emphasis = settings.pre_emphasis.mode;
    clip.multicore_process({.record = block.record, .memory = memory.final_clip, .encoder = block.encoder}, rows());
}

void ChainSlot::LowPassAgain() {
    FilterBand(rows(),
               {.cut_off_hz = std::min(kLowPassHz + 100, block.record.sample_rate / 2), .taper_start_hz = kLowPassHz});
}

void ChainSlot::LimitPeaks() {
    const auto limit = [this] {
        peak_limiter.process(block.scratch[0], block.record, rows(), band_filter, block.encoder, uses_quadrature());
    };
    limit();
    FilterBand(rows(), {.cut_off_hz = kLowPassHz + 500});
    if (uses_quadrature()) block.encoder.FilterQuadrature(kWholeBlock);
    limit();
}

// One bad number would spread over the whole spectrum.
void ChainSlot::Guard() {
    for (int i = 0; i < 2 * kRowFloats; ++i) {
        if (!(std::abs(rows()[i]) < kLargestSample)) rows()[i] = 0;
    }
}

// RF Bandwidth Control.
void ChainSlot::LimitSpectrum() {
    if (!settings.clip.rf_bandwidth_control || !settings.mode.full_clipper) return;
    block.enter(FrameworkChain::kSpectrumLimitStage, block.stage_label);
    memory.spectrum_limiter.limit_rf_spectrum(settings.clip, block.record, rows(), block.encoder, uses_quadrature());
}

bool ChainSlot::uses_quadrature() const {
    return UsesQuadrature(settings.clip, block.settings.encoder);
}

void ChainSlot::FilterBand(float* target, const BandFilterSettings& band) {
    band_filter.own_settings = band;
    band_filter.sample_rate = block.record.sample_rate;
    band_filter.set_fft_order(block.record.fft_order);
    band_filter.ShapeFrames(block.scratch[0], target, 2, direction);
}
