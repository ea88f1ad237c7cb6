#include "glisseo/equaliser/GlisseoPeqPreview.h"

#include <algorithm>

void GlisseoPeqPreview::Init(const CFftParametricEq* equaliser, bool samples24) {
    constexpr int kNoiseRows = 10;
    equaliser_ = equaliser;
    level_ = samples24 ? 192.0f : 0.75f;
    noise_.Init(kNoiseRows);
    stage_.Init(kHopOrder);
    gains_.assign(static_cast<size_t>(stage_.GetBinCount()), 0.0f);
    fill_ = 0;
}

void GlisseoPeqPreview::SetMode(bool fftMode, int sampleRate) {
    if (fftMode != fftMode_) fill_ = 0;
    fftMode_ = fftMode;
    sampleRate_ = sampleRate;
}

void GlisseoPeqPreview::Run(int samples, GlisseoPeqPreview_Sink& sink) {
    if (!enabled_) return;
    for (int piece; samples > 0; samples -= piece) {
        piece = std::min(samples, kHop - fill_);
        for (int i = 0; i < piece; ++i) piece_[static_cast<size_t>(fill_ + i)] = noise_.Next() * level_;
        fill_ += piece;
        if (fftMode_) {
            if (fill_ < kHop) continue;
            if (equaliser_) equaliser_->GetMagnitudeResponse(gains_);
            stage_.Process(piece_.data(), piece_.data(), gains_.data());
        } else {
            for (CParametricEQ& section : sections) section.ProcessFloat(piece_.data(), fill_);
        }
        sink.OnPeqPreview(piece_.data(), fill_, sampleRate_);
        fill_ = 0;
    }
}
