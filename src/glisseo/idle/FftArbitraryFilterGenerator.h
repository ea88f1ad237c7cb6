#pragma once

#include <span>
#include <vector>

#include "platform/signal/RealFft.h"

// Idle; CFFT_Filter_Generator (fft/FftFilterGenerator.h) is what runs. Turns magnitudes into filters of constant delay
// (2^order / 2 samples) and keeps the newest of them. Magnitudes may change with every block: nothing is allocated
// after SetOrder. One user.
class CFFT_Arbitrary_Filter_Generator {
public:
    void SetOrder(int order, int ringSize);

    // One magnitude for each of the 2^order / 2 + 1 bins from 0 Hz to half the sample rate.
    void MakeKernelFromMagnitude(std::span<const float> magnitudes);

    // The kernel made so many steps before the newest, for CFFT_Instance of the same order.
    const float* GetKernel(int age) const;

private:
    int length_ = 0;
    platform::CRealFft designFft_{2}, kernelFft_{2};
    std::vector<float> spectrum_, response_, window_;
    std::vector<std::vector<float>> ring_;
    int newest_ = 0;
};
