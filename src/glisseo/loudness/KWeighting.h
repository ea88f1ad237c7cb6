#pragma once

#include <cstdint>

// The ear's weighting of BS.1770 for one channel: a shelf that raises high frequencies by 4 dB and a high-pass at
// 38 Hz, in integer arithmetic. At 48 kHz its coefficients are fixed, since readings depend on their last digits.
class CKWeighting {
public:
    void SetSampleRate(int sampleRate);

    // Sum of the squares of the weighted samples. inputShift brings them to 24 bits; a weighted sample loses levelShift
    // bits before it is squared, and a square 3.
    uint64_t MeasureEnergy(const int32_t* samples, int count, int inputShift, int levelShift);

private:
    struct Coefficients {
        int64_t highPass, b0, b1, b2, a1, a2;  // with 20 fractional bits
    };
    static constexpr Coefficients k48kHz = {5230, 1609695, -2822448, 1256606, -1772784, 768061};

    Coefficients coefficients_ = k48kHz;
    int64_t low1_ = 0, low2_ = 0, x1_ = 0, x2_ = 0, y1_ = 0, y2_ = 0;
};
