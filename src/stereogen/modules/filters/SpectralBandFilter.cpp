#include "stereogen/modules/filters/SpectralBandFilter.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/FftSpecTable.h"

namespace {

constexpr float kTaperRate = 44100;       // the automatic taper is 10 bins wide at this rate and 2048 points
constexpr float kLowestEdgeGain = 0.25f;  // below it the high-pass edge moves to the next bin
constexpr int kBinsAboveCutOff = 12;

int clamped_bin(float bin, int highest) {
    return static_cast<int>(std::clamp(bin, -1e9f, static_cast<float>(highest)));
}

}  // namespace

SpectralBandFilter::Shape SpectralBandFilter::make_shape(bool half_bin_edge) const {
    const auto size = static_cast<float>(fft_size);
    Shape shape{};

    const int cut_off = clamped_bin(size * own_settings.cut_off_hz / sample_rate, 1 << 30);
    int start = cut_off;
    if (!own_settings.brick_wall && own_settings.taper_start_hz >= 0) {
        start = clamped_bin(size * own_settings.taper_start_hz / sample_rate, cut_off);
    } else if (!own_settings.brick_wall) {
        const float width = std::max(2.0f, size * 10 / 2048) * kTaperRate / sample_rate;
        start = clamped_bin(static_cast<float>(cut_off) - width, cut_off);
    }
    shape.taper_step = 1 / (static_cast<float>(cut_off - start) + 0.00001f);
    shape.taper_gain = start < 0 ? 1 + static_cast<float>(start) * shape.taper_step : 1;
    shape.taper_start = std::max(0, start);
    shape.cut_off = std::min(half_size, cut_off);

    shape.high_pass_bin = -1;
    if (!own_settings.hp_on) return shape;
    shape.high_pass_decay = std::min(0.5f, 102.4f / static_cast<float>(half_size));
    const float edge = size * own_settings.high_pass_hz / sample_rate;
    const float fraction = edge - std::floor(edge);
    int bin = clamped_bin(edge, half_size);
    float gain;
    if (half_bin_edge) {
        const float lower = std::max(0.0f, edge - 0.5f);
        bin = clamped_bin(lower, half_size);
        gain = std::min(1.0f, 1.1f - (1 - shape.high_pass_decay) * (lower - std::floor(lower)));
    } else if (own_settings.exact_bin) {
        gain = 1 - fraction;
        if (own_settings.one_bin_lower) --bin;
    } else {
        gain = std::min(1 - fraction, 0.7f);
        if (gain < kLowestEdgeGain) {
            gain = std::clamp(4 * gain, 0.75f, 1.0f);
            ++bin;
        }
    }
    shape.high_pass_bin = std::min(half_size, bin);
    shape.high_pass_gain = gain;
    return shape;
}

// Two floats for a bin, or four of a stereo spectrum.
template <int kFloatsPerBin>
void SpectralBandFilter::Shape::apply(float* spectrum, int bins) const {
    const auto scale = [spectrum](int bin, float gain) {
        for (int i = 0; i < kFloatsPerBin; ++i) spectrum[kFloatsPerBin * bin + i] *= gain;
    };
    float gain = high_pass_gain;
    for (int bin = high_pass_bin; bin >= 0; --bin, gain *= high_pass_decay) scale(bin, gain);
    for (int bin = taper_start; bin < cut_off; ++bin) {
        scale(bin, taper_gain - static_cast<float>(bin - taper_start) * taper_step);
    }
    std::fill(spectrum + kFloatsPerBin * std::max(0, cut_off), spectrum + kFloatsPerBin * bins, 0.0f);
}
template void SpectralBandFilter::Shape::apply<4>(float* spectrum, int bins) const;

void SpectralBandFilter::ShapeFrames(ScratchSet& scratch, float* frames, int count, bool& direction) {
    BindScratch(scratch);
    const Shape shape = make_shape(own_settings.half_bin_edge);
    for (int i = 0; i < count; ++i) {
        float* const frame = frames + (direction ? count - 1 - i : i) * ScratchPool::kRowFloats;
        ForwardFft(frame, work_a, fft_order);
        shape.apply<2>(work_a, half_size + 1);
        InverseFft(work_a, frame, fft_order);
    }
    direction = !direction;
}

void SpectralBandFilter::Resample(ScratchSet& scratch, const float* source, int source_order, float* destination,
                                  int destination_order, float cut_off_hz, float rate) {
    const auto source_size = static_cast<float>(1 << source_order);
    const int cut_off = clamped_bin(source_size * cut_off_hz / rate, 1 << 30) + kBinsAboveCutOff;
    change_length(scratch, source, source_order, destination, destination_order, cut_off);
}

void SpectralBandFilter::ResampleRow(ScratchSet& scratch, const float* source, int source_order, float* destination,
                                     int destination_order) {
    change_length(scratch, source, source_order, destination, destination_order, (1 << source_order) / 2 - 1);
}

void SpectralBandFilter::change_length(ScratchSet& scratch, const float* source, int source_order, float* destination,
                                       int destination_order, int kept_bins) {
    BindScratch(scratch);
    const int source_half = (1 << source_order) / 2, destination_half = (1 << destination_order) / 2;
    const int kept = std::clamp(kept_bins, 0, std::min(source_half, destination_half - 1));
    const int bins = std::min(source_half, destination_half) + 1;
    fft_forward(source, work_a, source_order, bins);
    std::fill(work_a + 2 * kept, work_a + 2 * bins, 0.0f);
    fft_inverse(work_a, destination, destination_order, bins);
}
