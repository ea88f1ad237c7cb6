#pragma once

#include <atomic>
#include <cstdint>
#include <memory>

#include "glisseo/loudness/Itu1770.h"
#include "nfcommonlib/audio/DitheredVolumeControl.h"

// Idle: no program switches it on. Turns the programme down while it is louder than a threshold. It follows a window of
// a loudness meter, so it is slow.
class CLoudnessLimiter {
public:
    void Init(int sampleRate, bool samples24, int channels);
    void Uninit();
    bool IsInit() const { return stage_ != nullptr; }

    void Process(int32_t* const* channels, int samples);  // in place

    std::atomic<float> threshold{-23.0f};     // dB
    std::atomic<int> integrationSetting{0};   // window of the meter, 0 to 4
    std::atomic<float> totalReduction{0.0f};  // dB, 0 or below

private:
    struct Stage {
        CItu1770 meter;
        CDitheredVolumeControl volume;
    };
    std::unique_ptr<Stage> stage_;
    int channels_ = 2;
};
