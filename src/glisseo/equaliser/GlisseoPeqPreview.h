#pragma once

#include <array>
#include <atomic>
#include <vector>

#include "glisseo/equaliser/FftParametricEq.h"
#include "glisseo/equaliser/ParametricEQ.h"
#include "glisseo/fft/FftEqStage.h"
#include "glisseo/noise/PinkNoiseGenerator.h"

class GlisseoPeqPreview_Sink {
public:
    virtual ~GlisseoPeqPreview_Sink() = default;
    virtual void OnPeqPreview(const float* samples, int count, int sampleRate) = 0;
};

// Pink noise that is shaped by the main equaliser, so that clients can show or play the equaliser's curve. It comes in
// pieces of at most 256 samples. Runs on the audio thread.
class GlisseoPeqPreview {
public:
    static constexpr int kSections = 6;

    // The equaliser is the one whose curve counts in FFT mode; it has blocks of 1024.
    void Init(const CFftParametricEq* equaliser, bool samples24);
    void SetEnabled(bool enabled) { enabled_ = enabled; }
    void SetMode(bool fftMode, int sampleRate);

    // Makes as many samples as the audio block has.
    void Run(int samples, GlisseoPeqPreview_Sink& sink);

    // The owner designs them like its main equaliser, for the other mode.
    std::array<CParametricEQ, kSections> sections;

private:
    static constexpr int kHopOrder = 8, kHop = 1 << kHopOrder;

    const CFftParametricEq* equaliser_ = nullptr;
    std::atomic<bool> enabled_{false};
    bool fftMode_ = false;
    int sampleRate_ = 44100;
    float level_ = 0;
    PinkNoiseGenerator noise_;
    CFftEqStage stage_;
    std::vector<float> gains_;
    std::array<float, kHop> piece_{};
    int fill_ = 0;
};
