#pragma once

#include <array>
#include <atomic>
#include <cstdint>

#include "glisseo/loudness/Itu1770.h"

// The conditioned input as it is now: its loudness for the status, whose history the remote GUI draws, and how its
// channels compare for the alarm about their imbalance. CCorvexLoudness measures the same samples since an operator's
// last reset. That reset must leave no dip in the status, so there are two meters.
class CInputMeter {
public:
    void Init(int sampleRate);
    void Process(const int32_t* const* programme, int frames);  // the audio thread

    // Every 250 ms. A second after the last block there is no loudness any more, rather than that of the last block.
    void ForgetLostInput();
    float GetLoudnessLufs() const { return loudness_.GetValue(kShortTerm); }  // of the last 3 s

    // Once a second, from one thread: the peak of each channel, where the louder one has 0 dB. So the programme's own
    // level does not count. A short pause keeps the values before it; in a long one, and while there is nothing but
    // noise, the channels are equal.
    std::array<float, 2> TakeLevelsDb();

private:
    static constexpr int kShortTerm = 0;  // the window of the loudness meter

    CItu1770 loudness_;
    std::array<std::atomic<int32_t>, 2> peaks_{};  // since TakeLevelsDb

    // Of the timer.
    int64_t measuredSamples_ = 0;
    int restTicks_ = 0;
    std::array<float, 2> levelsDb_{};
    int pauseS_ = 0;
};
