#pragma once

#include <array>

// Largest value of a sliding period, put together from windows that start one after another: what is older than the
// period is gone, give or take one window.
struct CPeakHoldWindows {
    static constexpr int kMaxWindows = 8;

    void Init(int windowCount, int periodLength);  // in the caller's units; a negative length never forgets
    void Reset();
    void Update(int value, int elapsed);

    int max = 0;  // the held peak

private:
    int length = 0;
    int windows = 0;
    std::array<int, kMaxWindows> peak{};
    std::array<int, kMaxWindows> countdown{};
};
