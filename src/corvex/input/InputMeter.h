#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "glisseo/loudness/Itu1770.h"

// Loudness and channel levels of the programme input.
class CInputMeter {
public:
    void Init(int sampleRate);
    void Process(const int32_t* const* programme, int frames);  // the audio thread

    // Every 250 ms. A second after the last block there is no loudness any more, rather than that of the last block.
    void ForgetLostInput();
    float GetLoudnessLufs() const { return loudness_.GetValue(0); }  // of the last 3 s
    std::array<float, 2> TakeLevelsDb();                             // RMS since the last call; for one thread

private:
    CItu1770 loudness_;
    std::array<std::atomic<double>, 2> energy_{};
    std::atomic<int64_t> frames_{0};

    // Of the timer.
    int64_t measuredSamples_ = 0;
    int restTicks_ = 0;
};
