#pragma once

#include <cstdint>

// Undoes the droop that the high-pass of an output stage leaves on the tops of slow square waves.
class CTiltCorrection2 {
public:
    // amount 100 corrects a first-order high-pass at 1 Hz. More safety lets the output return to zero sooner.
    void Set(double amount, double safety, double sampleRate);
    void Process(const int32_t* in, int32_t* out, int count);

private:
    double gain_ = 0, leak_ = 0;
    double integral_ = 0;
};
