#pragma once

#include <array>
#include <cstdint>

#include "glisseo/detectors/RmsDetector.h"

// Tells real stereo from mono by the level of the difference in the middle and the high frequencies. It decides once a
// call, so its holds count blocks.
class CSimpleStereoDetector {
public:
    void Init(bool samples24, int sampleRate, int rmsWindow);
    void Process(const int32_t* left, const int32_t* right, int count);

    bool IsStereo() const { return stereo_; }
    bool IsMono() const { return mono_; }  // neither is true while it isn't sure

private:
    struct Band {
        CRmsDetector rms;  // of the difference and the sum
        int score = 0;
        int monoCalls = 0;
        bool stereo = false;
        bool mono = false;
        void Judge();
    };
    struct Splitter {  // one-pole filters
        float low = 0, middle = 0;
    };

    void Split(Splitter& splitter, float sample, int32_t& middle, int32_t& high) const;

    float lowFactor_ = 0;
    float middleFactor_ = 0;
    Splitter difference_, sum_;
    std::array<Band, 2> bands_;
    bool stereo_ = false;
    bool mono_ = false;
};
