#include "stereogen/clip/engine/masks/MaskAnalyser.h"

#include "stereogen/clip/engine/base/BandShapes.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr int kLongFrameOrder = 10, kLongFrameOverlap = 512;

// With fine_hops the frames overlap just so much that they fill the block.
int short_frame_overlap(const ClipCoreSettings& settings, int block_order) {
    if (!settings.fine_hops) return (1 << settings.frame_order) / 2;
    return block_order == 11 ? 32 : 64;
}

// Idle: what counts of the weighting curve above 2 kHz. Nothing without mask_high_offset_on.
float curve_share_above(const ClipCoreSettings& settings, float density) {
    if (!settings.mask_high_offset_on) return 0;
    return std::max(density, settings.mask_high_floor / (1 + settings.mask_high_offset));
}

}  // namespace

MaskAnalyser::MaskAnalyser(const ClipContext& context, AllowedSpectrum& masks)
    : context_(context),
      masks_(masks),
      block_weights_(context),
      frame_weights_(context),
      bass_shape_(context),
      gaps_(context) {}

bool MaskAnalyser::frames_wanted() const {
    return context_.format.order >= (context_.settings.low_order_frames ? 10 : 11);
}

void MaskAnalyser::analyse(const float* input, const float* reference) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    masks_.gains = {settings.mid_im_threshold, settings.mid_im_threshold, settings.mid_im_threshold};
    const Character character = analyse_whole_block(input);

    masks_.frame_masks.grid.clear();
    masks_.short_frame_masks.grid.clear();
    if (!frames_wanted()) return;
    masks_.frame_masks.grid.configure(format, settings.frame_order, short_frame_overlap(settings, format.order));
    analyse_frames(reference, masks_.frame_masks, 0, character);
    if (format.order < 12 || settings.simple_frames) return;  // idle: simple_frames
    masks_.short_frame_masks.grid.configure(format, kLongFrameOrder, kLongFrameOverlap);
    analyse_frames(reference, masks_.short_frame_masks, 0.5f, character);
}

MaskAnalyser::Character MaskAnalyser::analyse_whole_block(const float* input) {
    const ClipCoreSettings& settings = context_.settings;
    const BlockFormat& format = context_.format;
    const int bins = format.bins();
    format.forward(input, spectrum_);
    vec::magnitudes(spectrum_, magnitudes_, bins);
    block_weights_.update(format, frames_wanted() ? 1 : 0);
    block_weights_.spare_tones(magnitudes_);

    const bool density_counts = settings.density_on && !settings.density_override;  // idle: density_override
    const float density = density_counts ? measure_density() : 1;
    const Character character{.treble = settings.high_ratio_on ? treble_dominance(format, spectrum_) : 1,
                              .spread = vec::mix(density, 1, settings.gap_blend) * settings.gap_scale};
    if (settings.bass_shape_strength > 0) bass_shape_.raise_block(magnitudes_);

    // The weighting curve, which is idle too, fades out between 1 and 2 kHz.
    const float share_above = curve_share_above(settings, density);
    const float bin_khz = 0.001f * format.bin_hz();
    float* const mask = masks_.spectral_mask;
    for (int k = 0; k < bins; ++k) {
        const float share = vec::mix(share_above, 1, vec::unit(2 - static_cast<float>(k + 1) * bin_khz));
        mask[k] = magnitudes_[k] * weight(k, share * character.treble) + vec::kTiny;
    }
    std::fill(mask + format.bin(settings.top_frequency) + 1, mask + bins, 0.0f);
    gaps_.fill_threshold_gaps(format, mask, character.spread);
    return character;
}

// Of the spectrum above 2.5 kHz: 0 for a few lines over silence, 1 for noise.
float MaskAnalyser::measure_density() const {
    const int begin = vec::round_up_to_8(context_.format.bin(2500));
    const int count = context_.format.half() - begin;
    if (count <= 0) return 1;
    const float* const treble = magnitudes_ + begin;
    const float peak = vec::largest(treble, count), small = peak / 16;
    const float small_count = vec::sum_of(count, [=](int k) { return treble[k] < small ? 1.0f : 0.0f; });
    if (small_count == 0) return 1;
    const float small_sum = vec::sum_of(count, [=](int k) { return treble[k] < small ? treble[k] : 0.0f; });
    const float large_share = 1 - small_count / static_cast<float>(count);
    return vec::unit(std::max(64 * small_sum / (peak * small_count), 16 * large_share) - 1);
}

void MaskAnalyser::analyse_frames(const float* reference, FrameMasks& masks, float high_offset_share,
                                  Character character) {
    const BlockFormat& frame = masks.grid.format();
    frame_weights_.update(frame, high_offset_share);
    for (int index = 0; index < masks.grid.count(); ++index) {
        masks.grid.analyse(reference, index, spectrum_);
        vec::magnitudes(spectrum_, magnitudes_, frame.bins());
        weight_frame(frame, character.treble);
        float* const mask = masks.row(index);
        spread_frame(frame, character.spread, mask);
        if (context_.settings.bass_shape_strength > 0) bass_shape_.raise_frame(frame, mask, character.spread);
        gaps_.fill_threshold_gaps(frame, mask, character.spread);
    }
}

void MaskAnalyser::weight_frame(const BlockFormat& frame, float treble) {
    const int bins = frame.bins();
    float* const magnitudes = magnitudes_;
    if (context_.settings.simple_frames) {  // idle
        for (int k = 0; k < bins; ++k) magnitudes[k] = 2 * magnitudes[k] + vec::kTiny;
        return;
    }
    if (frame_weights_.has_edge()) apply_edge(frame);
    const float* const curve = frame_weights_.curve;
    for (int k = 0; k < bins; ++k) magnitudes[k] = magnitudes[k] * vec::mix(1, curve[k], treble) + vec::kTiny;
}

// The edge applies only around bins that are not much weaker than the strongest region above them.
void MaskAnalyser::apply_edge(const BlockFormat& frame) {
    const ClipCoreSettings& settings = context_.settings;
    const auto bands = static_cast<int>(frame.sample_rate / (std::max(1.0f, settings.tonal_band_hz) + 0.5f));
    const int reach = frame.half() / std::max(1, bands);
    const float power_ratio = settings.tonal_band_ratio * settings.tonal_band_ratio;
    float strongest = 0;
    for (int k = frame.half(); k >= 0; --k) {
        float power = 0;
        for (int i = std::max(0, k - reach); i <= std::min(frame.half(), k + reach); ++i) {
            power += vec::power(spectrum_, i);
        }
        strongest = std::max(strongest, power);
        if (power > power_ratio * strongest) magnitudes_[k] *= frame_weights_.edge[k];
    }
}

// Fills the valleys between peaks: a bin gets what reaches it from both sides. Peaks carry further in the treble.
void MaskAnalyser::spread_frame(const BlockFormat& frame, float spread, float* mask) const {
    const float* const magnitudes = magnitudes_;
    const float slope = spread / static_cast<float>(frame.size());
    const int half = frame.half();
    float carried = 0;
    for (int k = 0; k < half; ++k) {
        mask[k] = vec::greater(carried, magnitudes[k]);
        carried = slope * static_cast<float>(k) * mask[k];
    }
    mask[half] = 0;

    const int top = frame.bin(context_.settings.top_frequency);
    carried = slope * static_cast<float>(half + 1) * magnitudes[top];
    for (int k = top - 1; k >= 0; --k) {
        const float from_above = vec::greater(carried, magnitudes[k]);
        mask[k] = vec::lesser(mask[k], from_above);
        carried = slope * static_cast<float>(k) * from_above;
    }
}
