#pragma once

#include <cstdint>
#include <random>
#include <span>

// Adds noise of a few bits, so that later stages never see a constant signal.
class CNoiseMaker {
public:
    CNoiseMaker();
    virtual ~CNoiseMaker() = default;

    // Values from -2^(bits - 1) to 2^(bits - 1) - 1.
    void AddNoise(const int32_t* source, int32_t* destination, int bits, int count);
    void AddNoiseInPlace(int32_t* samples, int bits, int count) { AddNoise(samples, samples, bits, count); }

private:
    std::span<const int16_t> table_;
    std::minstd_rand random_;
};
