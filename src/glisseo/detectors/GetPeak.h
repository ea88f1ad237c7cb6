#pragma once

#include <array>
#include <cstdint>

// Peak of a block, and three holds that as many readers read and clear.
class CGetPeak {
public:
    virtual ~CGetPeak() = default;

    void Measure(const int32_t* samples, int count);

    int32_t lastPeak = 0;
    std::array<int32_t, 3> holds{};
};
