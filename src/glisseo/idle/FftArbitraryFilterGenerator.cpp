#include "glisseo/idle/FftArbitraryFilterGenerator.h"

#include <algorithm>

#include "glisseo/fft/FirDesign.h"

void CFFT_Arbitrary_Filter_Generator::SetOrder(int order, int ringSize) {
    length_ = 1 << order;
    designFft_ = platform::CRealFft(length_);
    kernelFft_ = platform::CRealFft(2 * length_);
    const auto floats = static_cast<size_t>(2 * length_) + 2;
    spectrum_.assign(floats, 0.0f);
    response_.assign(floats, 0.0f);
    window_.resize(static_cast<size_t>(length_));
    for (int i = 0; i < length_; ++i) window_[static_cast<size_t>(i)] = static_cast<float>(BlackmanWindow(i, length_));
    ring_.assign(static_cast<size_t>(std::max(1, ringSize)), std::vector<float>(floats));
    newest_ = 0;
}

void CFFT_Arbitrary_Filter_Generator::MakeKernelFromMagnitude(std::span<const float> magnitudes) {
    // Alternating signs put the middle of the response into the middle of the block.
    for (size_t i = 0; i <= static_cast<size_t>(length_) / 2; ++i) {
        spectrum_[2 * i] = i % 2 == 0 ? magnitudes[i] : -magnitudes[i];
        spectrum_[2 * i + 1] = 0;
    }
    designFft_.Inverse(spectrum_.data(), response_.data());
    for (size_t i = 0; i < window_.size(); ++i) response_[i] *= window_[i];

    newest_ = (newest_ + 1) % static_cast<int>(ring_.size());
    kernelFft_.Forward(response_.data(), ring_[static_cast<size_t>(newest_)].data());
}

const float* CFFT_Arbitrary_Filter_Generator::GetKernel(int age) const {
    const int size = static_cast<int>(ring_.size());
    return ring_[static_cast<size_t>((newest_ - age % size + size) % size)].data();
}
