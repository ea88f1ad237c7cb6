#pragma once

#include <array>
#include <vector>

// Idle; CDelay (mixing/Delay.h) is what runs. Delays a stream that comes in blocks of 2^order samples by half a block.
class CFFT_DelayCompensation {
public:
    void Init(int order);
    void Process(float* samples);

private:
    std::array<std::vector<float>, 2> halves_;
    int current_ = 0;
};
