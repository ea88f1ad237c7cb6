#include <algorithm>
#include <cmath>
#include <numbers>

#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/modules/base/StGenModule.h"

void StGenModuleIdle::ProcessBlock() {
    for (int i = 0; i < block_floats; ++i) {
        out_ring[out_ring_pos] = in_block[i];
        if (++out_ring_pos == out_ring_len) out_ring_pos = 0;
    }
}

void StGenModule::BuildFadeWindow(float* window, int length, bool steep) {
    const double flat = steep ? 0.25 : 0.1;
    for (int i = 0; i < length; ++i) {
        const double progress = std::clamp((static_cast<double>(i) / length - flat) / (1 - 2 * flat), 0.0, 1.0);
        window[i] = static_cast<float>(0.5 - 0.5 * std::cos(std::numbers::pi * progress));
    }
}

void StGenModule::ForwardFftStereo(float* stereo_spectrum, int order, const std::complex<float>* samples) const {
    const int size = 1 << order;
    for (int i = 0; i < size; ++i) {
        work_a[i] = samples[i].real();
        work_b[i] = samples[i].imag();
    }
    ForwardFftInPlace(work_a, order);
    ForwardFftInPlace(work_b, order);
    for (int k = 0; k <= size / 2; ++k) {
        float* const bin = stereo_spectrum + 4 * k;
        bin[0] = work_a[2 * k];
        bin[1] = work_a[2 * k + 1];
        bin[2] = work_b[2 * k];
        bin[3] = work_b[2 * k + 1];
    }
}

void StGenModule::InverseFftStereo(const float* stereo_spectrum, int order, std::complex<float>* samples) const {
    const int size = 1 << order;
    for (int k = 0; k <= size / 2; ++k) {
        const float* const bin = stereo_spectrum + 4 * k;
        work_a[2 * k] = bin[0];
        work_a[2 * k + 1] = bin[1];
        work_b[2 * k] = bin[2];
        work_b[2 * k + 1] = bin[3];
    }
    InverseFftInPlace(work_a, order);
    InverseFftInPlace(work_b, order);
    for (int i = 0; i < size; ++i) samples[i] = {work_a[i], work_b[i]};
}

void StGenModule::FftDownsample(float* buffer, int factor, bool spectrum_only) const {
    fft_downsample(buffer, fft_order, factor, spectrum_only);
}

void StGenModule::FftUpsample(float* buffer, int factor) const {
    fft_upsample(buffer, fft_order, factor);
}
