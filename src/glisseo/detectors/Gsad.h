#pragma once

#include <array>
#include <cstdint>

#include "glisseo/equaliser/ParametricEQ.h"

// Verdict on 20 ms of audio.
struct GsadResult {
    enum Decision { kNoSpeech = 2, kSpeech = 3 };
    Decision decision;
    bool quiet;
    bool veryQuiet;
    int frameLength;  // at 8 kHz
};

class CGSAD_Callback {
public:
    virtual ~CGSAD_Callback() = default;
    virtual void OnVadResult(const GsadResult& result) = 0;
};

// Idle: it serves the speech detector. Voice activity detector. Speech has a rhythm of loud and quiet moments, and its
// consonants cross zero far more often than its vowels; music does less of both.
class CGSAD {
public:
    struct Setup {
        int sampleRate = 48000;
        int channels = 2;
        int32_t levelReference = 0x18000;
        int setting = 0;  // not used
        CGSAD_Callback* callback = nullptr;
    };
    void Init(const Setup& setup);
    void Process(const int32_t* const* channels, int count);

private:
    static constexpr int kFrame = 160;   // samples at 8 kHz
    static constexpr int kHistory = 50;  // frames, 1 s

    struct Frame {
        float energy;  // mean square
        float zeroCrossings;
    };

    void Take(float sample);  // at 8 kHz
    void FinishFrame();
    bool IsSpeech() const;

    Setup setup_;
    std::array<CBiQuad, 2> lowPass_;
    double position_ = 0;  // of the next output sample, in input samples after the last one
    float last_ = 0;
    float lastTaken_ = 0;
    Frame current_{};
    int samples_ = 0;
    std::array<Frame, kHistory> frames_{};
    int frameCount_ = 0;  // stays at the history's length once it is full
    int nextFrame_ = 0;
};
