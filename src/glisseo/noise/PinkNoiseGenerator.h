#pragma once

#include <array>
#include <cstdint>

// Pink noise between about -1 and 1: the sum of rows of which each is renewed half as often as the one before.
class PinkNoiseGenerator {
public:
    static constexpr int kMaxRows = 32;

    void Init(int rows);
    float Next();

private:
    std::array<int32_t, kMaxRows> rows_{};
    int32_t sum_ = 0;
    uint32_t counter_ = 0;
    uint32_t mask_ = 0;
    float scale_ = 0;
};
