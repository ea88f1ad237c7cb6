#include "glisseo/fft/FftEqStage.h"

#include <algorithm>

void CFftEqStage::Init(int order) {
    length_ = 4 << order;
    fft_ = platform::CRealFft(length_);
    analysisWindow_.Init(length_, 1, 1);
    synthesisWindow_.Init(length_, 1, 1);
    for (auto* buffer : {&history_, &frame_, &sum_}) buffer->assign(static_cast<size_t>(length_), 0.0f);
    spectrum_.assign(static_cast<size_t>(length_) + 2, 0.0f);
}

void CFftEqStage::Process(const float* in, float* out, const float* gains, int* latency) {
    const int hop = GetHopSize(), rest = length_ - hop;
    std::copy_n(history_.data() + hop, rest, history_.data());
    std::copy_n(in, hop, history_.data() + rest);

    const float* const analysis = analysisWindow_.GetWindow();
    for (int i = 0; i < length_; ++i) frame_[i] = history_[i] * analysis[i];
    fft_.Forward(frame_.data(), spectrum_.data());
    for (int bin = 0; bin < GetBinCount(); ++bin) {
        spectrum_[2 * bin] *= gains[bin];
        spectrum_[2 * bin + 1] *= gains[bin];
    }
    fft_.Inverse(spectrum_.data(), frame_.data());

    const float* const synthesis = synthesisWindow_.GetWindow();
    for (int i = 0; i < length_; ++i) sum_[i] += frame_[i] * synthesis[i];
    std::copy_n(sum_.data(), hop, out);
    std::copy_n(sum_.data() + hop, rest, sum_.data());
    std::fill_n(sum_.data() + rest, hop, 0.0f);
    if (latency) *latency += rest;
}
