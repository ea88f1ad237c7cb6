#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "glisseo/fft/FftSimpleFilter.h"

// Keeps the peaks of the composite at their limit on a sound device that runs below four times the programme's rate.
// Such a device carries the low part of it only, and its low-pass takes away what has held the peaks of that part down.
// This finds out what will come through, and turns the composite down for the moments in which that would go too far.
class CNarrowOutput {
public:
    void Restart(int deviceRateHz);  // while the audio thread rests; at the full rate nothing is changed

    // Audio thread. What goes to the device, in place and 2 ms later; the limit is the peak that 100 % have.
    void Process(int32_t* composite, int32_t* pilot, int samples, float limit);

private:
    static constexpr int kChunk = 128;  // samples for which one gain is worked out

    void FinishChunk(float limit);

    bool isNarrow_ = false;
    CFFT_SimpleFilter lowPass_;  // as in front of the device
    std::array<std::vector<int32_t>, 2> lines_;
    size_t linePosition_ = 0;

    // The gain glides from one to the other while a chunk is given out, two chunks after it came in.
    float begin_ = 1, end_ = 1;
    float wanted_ = 1;  // by the last chunk that came in
    int32_t peak_ = 0;  // of the one that is coming in
    int position_ = 0;  // in it
};
