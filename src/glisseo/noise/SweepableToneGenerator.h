#pragma once

#include <array>
#include <cstdint>
#include <random>

// A dithered sine whose frequency and level glide to new values, so that a sweep makes no click. It begins at its first
// frequency and fades in. For one thread.
class CSweepableToneGenerator {
public:
    // The same samples go into each buffer, in place of what is there or added to it.
    void Generate(int32_t* const* buffers, bool add, int channels, int count);

    double targetStep = 0;  // radians a sample
    double level = 0;       // peak, in sample units

private:
    double phase_ = 0;
    double step_ = 0;
    std::array<double, 3> smoothedLevel_{};
    std::minstd_rand random_;
};
