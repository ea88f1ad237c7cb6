#include "stereogen/clip/rf/RfMaskStep.h"

#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/settings/GeneratorClipSettings.h"

namespace {

constexpr float kReducedExtent = 0.55f;

// Overlapped ends have so little share in the output that they can be left out.
float extent_of(const ChainBlockRecord& block, float at_full_overlap) {
    const float overlap =
        std::min(1.0f, 2 * static_cast<float>(block.overlap_count) / static_cast<float>(block.block_total));
    return 1 - overlap * (1 - at_full_overlap);
}

// Shaped sidebands move faster at the same level.
float slew_floor_factor(const StereoEncoder& encoder) {
    if (!encoder.shapes_sidebands()) return 1;
    const int mode = encoder.settings.shaping_mode;
    return mode == 2 ? 1.05f : mode == 3 ? 1.025f : 1.1f;
}

}  // namespace

void RfMaskStep::prepare(const Iteration& iteration, const ChainBlockRecord& block,
                         const GeneratorClipSettings& settings, const StereoEncoder& encoder, bool halves) {
    const MaskSchedule& schedule = iteration.schedule;
    const MaskSchedule::Step step = schedule.step(iteration.number);
    const int pass = iteration.number - schedule.first_with_slew,
              passes = schedule.iterations - schedule.first_with_slew;
    active_ = step.measure && pass >= 0;  // an earlier measurement would have no reader
    if (!active_) return;

    spectrum_mask_.update_mask(block, settings);
    slew_limiter_.update_table({.floor = settings.slew_floor * slew_floor_factor(encoder),
                                .exponent = settings.slew_exponent,
                                .speed = settings.slew_speed,
                                .passes = passes,
                                .sample_rate = block.sample_rate});
    const WindowMasks& windows = *block.window_masks;
    update_deviation_curve(halves ? windows.inv_window_edged : windows.inv_window_raw, block.block_total);

    short_frames_ = schedule.short_frames;
    lowering_ = short_frames_ ? SlewLimiter::Lowering::early : SlewLimiter::lowering_of(pass, passes);
    const float strength =
        iteration.reduced ? std::min(settings.clip_strength, kReducedExtent) : settings.clip_strength;
    measurement_ = {.weights = deviation_curve_.data(),
                    .phase = step.shifted ? 1 : 0,
                    .dense = step.dense,
                    .extent = extent_of(block, strength),
                    .spread = schedule.spread(iteration.number),
                    .wide_step = iteration.reduced};
}

void RfMaskStep::update_deviation_curve(const float* unwindow, int size) {
    constexpr int kKeySample = 10;  // differs between geometries, and between halves and whole blocks
    if (unwindow[kKeySample] == deviation_key_) return;
    deviation_key_ = unwindow[kKeySample];
    for (int i = 0; i < 16 * size; ++i) {
        const int after = (i + 8) / 16;
        const float share = static_cast<float>((i + 8) % 16) / 16;
        deviation_curve_[i] =
            (1 - share) * unwindow[std::max(after - 1, 0)] + share * unwindow[std::min(after, size - 1)];
    }
}

void RfMaskStep::run(BlockPart part, float* composite, const float* limits) {
    if (!active_) return;
    SpectralFilterModule::Measurement measurement = measurement_;
    measurement.part = part;
    measurement.composite = composite;
    const int order = spectrum_mask_.fft_order;
    RfExcess& excess = over_limit_ratio_[PartRange(part, order).memory];
    if (short_frames_) {
        spectrum_mask_.measure_short(measurement, excess);
    } else {
        spectrum_mask_.measure_long(measurement, excess);
    }
    slew_limiter_.slew_clip_pass(part, order, composite, limits, excess, measurement.extent, lowering_);
}
