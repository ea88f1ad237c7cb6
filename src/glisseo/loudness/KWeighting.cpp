#include "glisseo/loudness/KWeighting.h"

#include <cmath>
#include <numbers>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

int64_t Fixed(double coefficient) {
    return std::llround(coefficient * (1 << 20));
}

}  // namespace

void CKWeighting::SetSampleRate(int sampleRate) {
    coefficients_ = k48kHz;
    if (sampleRate == 48000 || sampleRate <= 0) return;

    // The analogue shelf behind the standard's table for 48 kHz, by the bilinear transform.
    constexpr double kFrequency = 1681.9744509555319, kGainDb = 3.999843853973347, kQ = 0.7071752369554196;
    const double k = std::tan(std::numbers::pi * kFrequency / sampleRate);
    const double high = DbToGain(kGainDb), middle = std::pow(high, 0.4996667741545416);
    const double a0 = 1 + k / kQ + k * k;
    const double pole = 1 - static_cast<double>(k48kHz.highPass) / (1 << 20);
    coefficients_ = {Fixed(1 - std::pow(pole, 48000.0 / sampleRate)),
                     Fixed((high + middle * k / kQ + k * k) / a0),
                     Fixed(2 * (k * k - high) / a0),
                     Fixed((high - middle * k / kQ + k * k) / a0),
                     Fixed(2 * (k * k - 1) / a0),
                     Fixed((1 - k / kQ + k * k) / a0)};
}

uint64_t CKWeighting::MeasureEnergy(const int32_t* samples, int count, int inputShift, int levelShift) {
    const Coefficients c = coefficients_;
    int64_t low1 = low1_, low2 = low2_, x1 = x1_, x2 = x2_, y1 = y1_, y2 = y2_;
    uint64_t energy = 0;
    for (int i = 0; i < count; ++i) {
        const int64_t x = int64_t{samples[i]} << inputShift;
        low1 += ((x - low1) * c.highPass) >> 20;
        const int64_t high1 = x - low1;
        low2 += ((high1 - low2) * c.highPass) >> 20;
        const int64_t high2 = high1 - low2;

        // Every product is cut off by itself; readings near silence depend on it.
        const int64_t y =
            (c.b2 * x2 >> 20) - (c.a2 * y2 >> 20) + (c.b0 * high2 >> 20) + (c.b1 * x1 >> 20) - (c.a1 * y1 >> 20);
        x2 = x1;
        x1 = high2;
        y2 = y1;
        y1 = y;
        const int64_t level = y >> (8 + levelShift);
        energy += static_cast<uint64_t>(level * level) >> 3;
    }
    low1_ = low1;
    low2_ = low2;
    x1_ = x1;
    x2_ = x2;
    y1_ = y1;
    y2_ = y2;
    return energy;
}
