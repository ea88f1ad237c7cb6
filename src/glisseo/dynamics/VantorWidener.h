#pragma once

#include <cstdint>

#include "glisseo/detectors/RmsDetector.h"
#include "glisseo/dynamics/CommonCoreFunctions.h"

// Settings of the stereo enhancer for one band.
struct VantorWidenerSettings {
    int32_t targetWidth = -21;  // side / mid = 4^(width / 100)
    float maxGain = 6;          // dB
    float maxAttenuation = 0;   // dB
    int32_t attack = 50;        // speed of narrowing
    int32_t release = 50;       // speed of widening
    int32_t reserved = 0;
};

// Brings the width of a stereo signal to a target by turning the side signal up and down, and leaves it alone in mono
// and quiet passages.
class CVantorWidener {
public:
    virtual ~CVantorWidener() = default;

    void Init(int sampleRate, bool samples24);
    void ApplySettings(const VantorWidenerSettings& settings);
    void Process(int32_t* const* channels, int count);

    int32_t GetGain() const { return gain_; }

private:
    struct Power {
        int32_t first = 0, second = 0;
        void Add(int64_t sample);
        int32_t GetLevel() const;
    };
    struct Targets;
    void UpdateGain(const Targets& targets);

    int sampleRate_ = 48000;
    bool samples24_ = false;
    Power side_, mid_;
    int32_t gain_ = kUnityGain;
    int32_t narrowingSpeed_ = 1024;
    int32_t wideningSpeed_ = 512;
    int32_t target_ = 4096;  // side / mid in 1/4096
    int32_t maximumGain_ = 4 * kUnityGain;
    int32_t minimumGain_ = kUnityGain;
    int32_t midSilence_ = 0;
    int32_t sideSilence_ = 0;
    int countdown_ = 0;
    CRmsDetector rms_;
};
