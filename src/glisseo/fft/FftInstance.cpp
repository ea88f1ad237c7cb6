#include "glisseo/fft/FftInstance.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "glisseo/math/SampleConversion.h"
#include "platform/signal/TargetClones.h"

namespace {

CORVEX_TARGET_CLONES void MultiplyBins(const float* __restrict kernel, const float* spectrum, float* product,
                                       int bins) {
    for (int i = 0; i < bins; ++i) {
        const float a = kernel[2 * i], b = kernel[2 * i + 1];
        const float re = spectrum[2 * i], im = spectrum[2 * i + 1];
        product[2 * i] = a * re - b * im;
        product[2 * i + 1] = a * im + b * re;
    }
}

CORVEX_TARGET_CLONES void Scale(const float* in, float* out, int count, float factor) {
    for (int i = 0; i < count; ++i) out[i] = in[i] * factor;
}

CORVEX_TARGET_CLONES void ApplyWindow(const float* __restrict in, const float* __restrict window, float* __restrict out,
                                      int count) {
    for (int i = 0; i < count; ++i) out[i] = in[i] * window[i];
}

}  // namespace

CFFT_Instance::CFFT_Instance(int order) {
    if (order > 0) SetOrder(order);
}

void CFFT_Instance::SetOrder(int order) {
    block_ = 1 << order;
    fft_ = platform::CRealFft(GetStoredSize());
    scale_ = 1 / static_cast<float>(GetStoredSize());
    for (auto* buffer : {&time_, &spectrum_, &product_, &result_})
        buffer->assign(static_cast<size_t>(GetBufferLength()), 0.0f);
    window_.clear();
}

void CFFT_Instance::MakeRoom() {
    std::copy_n(time_.data() + block_, block_, time_.data());
}

void CFFT_Instance::FeedInt(const int32_t* samples) {
    MakeRoom();
    IntToFloat(samples, time_.data() + block_, block_, scale_);
    fft_.Forward(time_.data(), spectrum_.data());
}

void CFFT_Instance::FeedFloat(const float* samples) {
    MakeRoom();
    Scale(samples, time_.data() + block_, block_, scale_);
    fft_.Forward(time_.data(), spectrum_.data());
}

void CFFT_Instance::SetWindow(int kind) {
    if (kind < kHamming || kind > kHannSquared) return;
    const int length = GetStoredSize();
    window_.resize(static_cast<size_t>(length));
    for (int i = 0; i < length; ++i) {
        const double cosine = std::cos(2 * std::numbers::pi * i / (length - 1));
        const double hann = 0.5 - 0.5 * cosine;
        const double value = kind == kHamming ? 0.54 - 0.46 * cosine : kind == kHann ? hann : hann * hann;
        window_[static_cast<size_t>(i)] = static_cast<float>(value);
    }
}

void CFFT_Instance::FeedIntWindowed(const int32_t* samples) {
    if (window_.empty()) return FeedInt(samples);
    MakeRoom();
    IntToFloat(samples, time_.data() + block_, block_, scale_);
    ApplyWindow(time_.data(), window_.data(), result_.data(), GetStoredSize());
    fft_.Forward(result_.data(), spectrum_.data());
}

void CFFT_Instance::Multiply(const float* kernel, const float* spectrum, float* product, int length) {
    MultiplyBins(kernel, spectrum ? spectrum : spectrum_.data(), product ? product : product_.data(),
                 (length ? length : GetStoredSize()) / 2 + 1);
}

// Overlap-save: only the second half of the circular convolution is the real one. It still has to be multiplied by the
// length, which the transform took away a second time.
const float* CFFT_Instance::Filter(const float* product) {
    fft_.Inverse(product ? product : product_.data(), result_.data());
    return result_.data() + block_;
}

void CFFT_Instance::OutputInt(int32_t* samples, const float* product) {
    FloatToInt(Filter(product), samples, block_, static_cast<float>(GetStoredSize()));
}

void CFFT_Instance::OutputFloat(float* samples, const float* product) {
    Scale(Filter(product), samples, block_, static_cast<float>(GetStoredSize()));
}

void CFFT_Instance::ClearHistory() {
    std::fill(time_.begin(), time_.end(), 0.0f);
}
