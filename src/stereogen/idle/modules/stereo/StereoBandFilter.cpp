#include "stereogen/idle/modules/stereo/StereoBandFilter.h"

#include <algorithm>

void StereoBandFilter::ApplyBandShape(float* stereo_spectrum) const {
    make_shape(false).apply<4>(stereo_spectrum, half_size + 1);
}

void StereoBandFilter::ShapeStereo(ScratchSet& scratch, float* spectrum, const StereoFilterBlock& block) {
    BindScratch(scratch);
    begin_stereo_filter(*this, block, spectrum, frame_buffer);
    ApplyBandShape(spectrum);
    end_stereo_filter(*this, block, spectrum, frame_buffer);
}

void StereoBandFilter::SetFftOrder(int order, int divisor) {
    set_fft_order(order);
    fade_.resize(half_size / std::clamp(divisor, 1, half_size));
    BuildFadeWindow(fade_.data(), hop(), false);
    frame_.assign(fft_size, 0);
    tail_.assign(hop(), 0);
    spectrum_.resize(4 * (half_size + 1));
}

// Of each filtered frame only the two hops around its middle count. The first fades in over the second of the last
// frame.
void StereoBandFilter::Process(ScratchSet& scratch, std::complex<float>* samples) {
    BindScratch(scratch);
    std::copy_n(samples, hop(), std::shift_left(frame_.begin(), frame_.end(), hop()));
    ForwardFftStereo(spectrum_.data(), fft_order, frame_.data());
    ApplyBandShape(spectrum_.data());
    InverseFftStereo(spectrum_.data(), fft_order, frame_buffer);
    const std::complex<float>* const head = frame_buffer + half_size - hop();
    for (int i = 0; i < hop(); ++i) samples[i] = tail_[i] + (head[i] - tail_[i]) * fade_[i];
    std::copy_n(head + hop(), hop(), tail_.begin());
}
