#include "glisseo/detectors/Gsad.h"

#include <algorithm>
#include <cmath>
#include <span>

namespace {

constexpr double kRate = 8000;
constexpr double kHighestFrequency = 3400;
constexpr int kChunk = 256;  // samples

}  // namespace

void CGSAD::Init(const Setup& setup) {
    *this = {};
    setup_ = setup;
    for (CBiQuad& section : lowPass_)
        section.Design(kEqLowPass, 0, kHighestFrequency, setup.sampleRate, kButterworthOctaves);
}

void CGSAD::Process(const int32_t* const* channels, int count) {
    const double step = setup_.sampleRate / kRate;
    const float share = 1.0f / static_cast<float>(std::max(setup_.channels, 1));
    std::array<float, kChunk> mean;
    for (int done = 0; done < count; done += kChunk) {
        const int length = std::min(kChunk, count - done);
        mean.fill(0);
        for (int c = 0; c < setup_.channels; ++c)
            for (int i = 0; i < length; ++i)
                mean[static_cast<size_t>(i)] += static_cast<float>(channels[c][done + i]) * share;
        for (CBiQuad& section : lowPass_) section.Process(mean.data(), length);

        for (const float sample : std::span(mean).first(static_cast<size_t>(length))) {
            for (; position_ < 1; position_ += step) Take(last_ + (sample - last_) * static_cast<float>(position_));
            position_ -= 1;
            last_ = sample;
        }
    }
}

void CGSAD::Take(float sample) {
    current_.energy += sample * sample / kFrame;
    current_.zeroCrossings += (sample < 0) != (lastTaken_ < 0);
    lastTaken_ = sample;
    if (++samples_ == kFrame) FinishFrame();
}

void CGSAD::FinishFrame() {
    frames_[static_cast<size_t>(nextFrame_)] = current_;
    nextFrame_ = (nextFrame_ + 1) % kHistory;
    frameCount_ = std::min(frameCount_ + 1, kHistory);
    const float level = std::sqrt(current_.energy);
    const auto reference = static_cast<float>(setup_.levelReference);
    current_ = {};
    samples_ = 0;
    if (setup_.callback)
        setup_.callback->OnVadResult({IsSpeech() ? GsadResult::kSpeech : GsadResult::kNoSpeech,
                                      level < reference / 1024, level < reference / 4096, kFrame});
}

bool CGSAD::IsSpeech() const {
    if (frameCount_ < kHistory) return false;
    Frame mean{};
    for (const Frame& frame : frames_) {
        mean.energy += frame.energy / kHistory;
        mean.zeroCrossings += frame.zeroCrossings / kHistory;
    }
    int pauses = 0, consonants = 0;
    for (const Frame& frame : frames_) {
        pauses += frame.energy < mean.energy / 2;
        consonants += frame.zeroCrossings > mean.zeroCrossings * 1.5f;
    }
    return pauses * 10 >= kHistory * 3 || (pauses * 10 >= kHistory * 2 && consonants * 10 >= kHistory);
}
