#include "glisseo/fft/FftSpectrum.h"

#include <algorithm>
#include <cmath>

#include "glisseo/fft/FirDesign.h"
#include "glisseo/math/SampleConversion.h"

void CFFT_Spectrum::Init(int order) {
    const int length = 1 << order;
    fft_ = platform::CRealFft(length);
    window_.resize(static_cast<size_t>(length));
    for (int i = 0; i < length; ++i)
        window_[static_cast<size_t>(i)] = static_cast<float>(BlackmanWindow(i, length) / length);
    samples_.assign(window_.size(), 0.0f);
    spectrum_.assign(window_.size() + 2, 0.0f);
    result_.assign(window_.size() / 2 + 1, 0);
    fill_ = 0;
    unreportedFrames_ = 2;  // they show how the signal began
}

void CFFT_Spectrum::Feed(const int32_t* samples, int count) {
    const int length = static_cast<int>(samples_.size());
    for (int done = 0, piece; done < count && length > 0; done += piece) {
        piece = std::min(count - done, length - fill_);
        IntToFloat(samples + done, samples_.data() + fill_, piece);
        fill_ += piece;
        if (fill_ == length) FinishFrame();
    }
}

void CFFT_Spectrum::FinishFrame() {
    for (size_t i = 0; i < window_.size(); ++i) spectrum_[i] = samples_[i] * window_[i];
    fft_.Forward(spectrum_.data(), spectrum_.data());
    for (size_t i = 0; i < result_.size(); ++i) {
        const float re = spectrum_[2 * i], im = spectrum_[2 * i + 1];
        const float level = std::log10((re * re + im * im) * powerScale) * levelScale + levelOffset;
        result_[i] = std::max(SaturateToInt32(level), lowestLevel);
    }
    fill_ = overlap ? static_cast<int>(samples_.size() / 2) : 0;
    std::copy_n(samples_.end() - fill_, fill_, samples_.begin());
    if (unreportedFrames_ > 0)
        --unreportedFrames_;
    else if (callback)
        callback->OnSpectrum(this);
}
