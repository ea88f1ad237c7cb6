#include "stereogen/clip/engine/passes/PreClipper.h"

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

constexpr float kMidFromHz = 800, kLowEndHz = 4500, kLowGoneHz = 5500;

// DC is halved: a constant has twice the magnitude of a tone with the same peak.
void compared_magnitudes(const float* spectrum, float* magnitudes, int bins) {
    vec::magnitudes(spectrum, magnitudes, bins);
    magnitudes[0] /= 2;
}

}  // namespace

PreClipper::PreClipper(const ClipContext& context, const CeilingClipper& clipper)
    : context_(context), clipper_(clipper) {
    std::fill_n(&peak_[0], BlockFormat::kMaxBins, -1.0f);
    std::fill_n(&peak_reduction_[0], BlockFormat::kMaxBins, -1.0f);
}

void PreClipper::split(const float* block, float mid_rise_hz) {
    const BlockFormat& format = context_.format;
    const auto along = [](int bin, int begin, int end) { return (bin - begin + 1.0f) / (end - begin + 1.0f); };
    std::copy_n(block, format.size(), &full[0]);

    float* const spectrum = spectrum_;
    format.forward(block, spectrum);
    const int fall_from = std::min(format.half(), format.bin(kLowEndHz) + 1);
    const int fall_to = std::min(format.half(), format.bin(kLowGoneHz) + 1);
    for (int k = fall_from; k < fall_to; ++k) vec::scale_bin(spectrum, k, 1 - along(k, fall_from, fall_to));
    std::fill(spectrum + 2 * fall_to, spectrum + 2 * format.bins(), 0.0f);
    format.inverse(spectrum, low);

    const int rise_from = format.bin(mid_rise_hz), rise_to = format.bin(kMidFromHz);
    std::fill_n(spectrum, 2 * rise_from, 0.0f);
    for (int k = rise_from; k < rise_to; ++k) vec::scale_bin(spectrum, k, along(k, rise_from, rise_to));
    format.inverse(spectrum, mid);
}

void PreClipper::clip_bands() {
    for (BlockArray* band : {&full, &low, &mid}) {
        clipper_.clamp(*band, context_.ceiling, kClipFullScale * context_.settings.clip_level);
    }
}

void PreClipper::preclip_frames(float* block) {
    const int order = context_.settings.preclip_frame_order;
    grid_.configure(context_.format, order, (1 << order) / 2);
    for (int frame = 0; frame < grid_.count(); ++frame) {
        grid_.cut(context_.ceiling, frame, spectrum_);
        const float ceiling_sum = vec::sum(spectrum_, grid_.format().size());
        grid_.analyse(block, frame, spectrum_);
        grid_.analyse(full, frame, full_spectrum_);
        grid_.analyse(low, frame, low_spectrum_);
        grid_.analyse(mid, frame, mid_spectrum_);
        preclip_mix(grid_.format(), ceiling_sum);
        grid_.synthesise(spectrum_, frame, mixed_);
    }
    std::copy_n(&mixed_[0], context_.format.size(), block);
}

void PreClipper::preclip_whole_block(float* block, float ceiling_sum) {
    const BlockFormat& format = context_.format;
    format.forward(block, spectrum_);
    format.forward(full, full_spectrum_);
    format.forward(low, low_spectrum_);
    format.forward(mid, mid_spectrum_);
    preclip_mix(format, ceiling_sum);
    format.inverse(spectrum_, block);
}

// Moves the bins of a clipped spectrum back to the unclipped ones, except those that stand out above the threshold.
void PreClipper::pull_back(float* clipped, int begin, int end, float threshold) {
    const int count = end - begin;
    const float* const before = magnitudes_ + begin;
    if (vec::largest(before, count) <= threshold) {
        std::copy_n(spectrum_ + 2 * begin, 2 * count, clipped + 2 * begin);
        return;
    }
    compared_magnitudes(clipped, clipped_magnitudes_, end);
    const float* const after = clipped_magnitudes_ + begin;
    const auto loss = [=](int k) { return vec::greater(before[k] - after[k], 0); };
    const float largest_loss = vec::largest_of(count, 1, loss);
    const float kept_below = std::max({1.0f, vec::largest(after, count), threshold});

    // With a bias, which is idle, only losses that gather in a few bins count.
    const ClipCoreSettings& settings = context_.settings;
    const float bias = 0.5f * settings.preclip_bias, weight = settings.preclip_weight, offset = settings.preclip_offset;
    const float gathered = largest_loss / (1 + vec::sum_of(count, loss));
    const float strength = vec::unit((gathered - weight * bias) / std::max(1e-9f, bias * std::max(0.01f, 1 - weight)));
    const float slope = (1 + offset) / largest_loss;
    for (int k = 0; k < count; ++k) {
        const float clipped_share =
            strength * vec::greater(vec::greater(before[k] - kept_below, 0) * slope - offset, 0);
        vec::mix_bin(clipped, spectrum_, begin + k, 1 - clipped_share);
    }
}

void PreClipper::preclip_mix(const BlockFormat& format, float ceiling_sum) {
    const ClipCoreSettings& settings = context_.settings;
    const float full_scale_tone = kClipFullScale * ceiling_sum / 2;
    const float threshold = full_scale_tone * settings.clip_level * settings.preclip_threshold;  // the last is idle
    const int bins = format.bins();
    const int low_end = format.bin(kLowEndHz);
    const int mid_begin = format.half() < 64 ? low_end : std::min(low_end, format.bin(kMidFromHz) + 2);
    compared_magnitudes(spectrum_, magnitudes_, bins);
    pull_back(low_spectrum_, 0, low_end, threshold);
    pull_back(mid_spectrum_, mid_begin, low_end, threshold);
    pull_back(full_spectrum_, 0, bins, threshold);

    std::copy_n(&low_spectrum_[0], 2 * low_end, &spectrum_[0]);
    for (int k = mid_begin; k < low_end; ++k) {
        const bool mid_weaker = vec::power(mid_spectrum_, k) <= vec::power(low_spectrum_, k);
        if (mid_weaker) std::copy_n(mid_spectrum_ + 2 * k, 2, spectrum_ + 2 * k);
    }
    std::copy(full_spectrum_ + 2 * low_end, full_spectrum_ + 2 * bins, spectrum_ + 2 * low_end);

    if (keeps_peaks) keep_peaks(bins);
}

void PreClipper::keep_peaks(int bins) {
    magnitudes_[0] *= 2;
    vec::magnitudes(spectrum_, clipped_magnitudes_, bins);
    for (int k = 0; k < bins; ++k) {
        peak_[k] = vec::greater(magnitudes_[k], peak_[k]);
        peak_reduction_[k] = vec::greater(magnitudes_[k] - clipped_magnitudes_[k], peak_reduction_[k]);
    }
}
