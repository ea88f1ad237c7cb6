#include "stereogen/modules/filters/SpectralBandFilter.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/buffers/ScratchPool.h"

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

    const int cut_off = clamped_bin(size * settings_.cut_off_hz / sample_rate, 1 << 30);
    int start = cut_off;
    if (!settings_.brick_wall && settings_.taper_start_hz >= 0) {
        start = clamped_bin(size * settings_.taper_start_hz / sample_rate, cut_off);
    } else if (!settings_.brick_wall) {
        const float width = std::max(2.0f, size * 10 / 2048) * kTaperRate / sample_rate;
        start = clamped_bin(static_cast<float>(cut_off) - width, cut_off);
    }
    shape.taper_step = 1 / (static_cast<float>(cut_off - start) + 0.00001f);
    shape.taper_gain = start < 0 ? 1 + static_cast<float>(start) * shape.taper_step : 1;
    shape.taper_start = std::max(0, start);
    shape.cut_off = std::min(half_size, cut_off);

    shape.high_pass_bin = -1;
    if (!settings_.hp_on) return shape;
    shape.high_pass_decay = std::min(0.5f, 102.4f / static_cast<float>(half_size));
    const float edge = size * settings_.high_pass_hz / sample_rate;
    const float fraction = edge - std::floor(edge);
    int bin = clamped_bin(edge, half_size);
    float gain;
    if (half_bin_edge) {
        const float lower = std::max(0.0f, edge - 0.5f);
        bin = clamped_bin(lower, half_size);
        gain = std::min(1.0f, 1.1f - (1 - shape.high_pass_decay) * (lower - std::floor(lower)));
    } else if (settings_.exact_bin) {
        gain = 1 - fraction;
        if (settings_.one_bin_lower) --bin;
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

void SpectralBandFilter::ShapeFrames(ScratchSet& scratch, float* frames, int count, bool& direction) {
    BindScratch(scratch);
    const Shape shape = make_shape(settings_.half_bin_edge);
    for (int i = 0; i < count; ++i) {
        float* const frame = frames + (direction ? count - 1 - i : i) * ScratchPool::kRowFloats;
        ForwardFft(frame, work_a, fft_order);
        shape.apply<2>(work_a, half_size + 1);
        InverseFft(work_a, frame, fft_order);
    }
    direction = !direction;
}

void SpectralBandFilter::ApplyBandShape(float* stereo_spectrum) const {
    make_shape(false).apply<4>(stereo_spectrum, half_size + 1);
}

void SpectralBandFilter::ShapeStereo(ScratchSet& scratch, float* spectrum, const StereoFilterBlock& block) {
    BindScratch(scratch);
    begin_stereo_filter(*this, block, spectrum, frame_buffer);
    ApplyBandShape(spectrum);
    end_stereo_filter(*this, block, spectrum, frame_buffer);
}

void SpectralBandFilter::SetFftOrder(int order, int divisor) {
    set_fft_order(order);
    fade_.resize(half_size / std::clamp(divisor, 1, half_size));
    BuildFadeWindow(fade_.data(), hop(), false);
    frame_.assign(fft_size, 0);
    tail_.assign(hop(), 0);
    spectrum_.resize(4 * (half_size + 1));
}

// Of each filtered frame only the two hops around its middle count. The first fades in over the second of the last
// frame.
void SpectralBandFilter::Process(ScratchSet& scratch, std::complex<float>* samples) {
    BindScratch(scratch);
    std::copy_n(samples, hop(), std::shift_left(frame_.begin(), frame_.end(), hop()));
    ForwardFftStereo(spectrum_.data(), fft_order, frame_.data());
    ApplyBandShape(spectrum_.data());
    InverseFftStereo(spectrum_.data(), fft_order, frame_buffer);
    const std::complex<float>* const head = frame_buffer + half_size - hop();
    for (int i = 0; i < hop(); ++i) samples[i] = tail_[i] + (head[i] - tail_[i]) * fade_[i];
    std::copy_n(head + hop(), hop(), tail_.begin());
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
    ForwardFft(source, work_a, source_order);
    std::fill(work_a + 2 * kept, work_a + 2 * (destination_half + 1), 0.0f);
    InverseFft(work_a, destination, destination_order);
}
