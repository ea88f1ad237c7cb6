#pragma once

#include <cstdint>
#include <vector>

// Idle; CPeakHoldWindows (audio/PeakHoldWindows.h) is what runs. Peak meters for 32-bit samples. Each belongs to one
// audio path and its thread.

// Peak of a block; -2147483648 counts as 2147483647. Each starts from the values behind the pointers, where given, and
// moves them.
int32_t GetMinMaxInt(int32_t* max, int32_t* min, const int32_t* samples, int stride, int count);  // the larger of both
int32_t GetMinMaxInt1(int32_t* max, int32_t* min, const int32_t* samples, int count);
int32_t GetPeakAbsInt(int32_t* peak, const int32_t* samples, int count);

// Keeps a value that isn't 0 for a number of further calls.
struct PeakHold {
    int32_t holdCount = 0;
    int32_t countdown = 0;
    int32_t value = 0;
};
int32_t PeakHoldUpdate(PeakHold& hold, int32_t value);

// Block peaks that come out a number of blocks later, so that a meter agrees with audio that leaves later, and a held
// maximum that decays with every look at it.
class CGetPeak_Delayed {
public:
    virtual ~CGetPeak_Delayed() = default;

    void SetDelay(int blocks);  // n blocks in the ring: peaks come out n - 1 blocks later
    // From now on SetDelay keeps the ring, with its peaks, and only moves the reading place.
    void SetFixedRing(bool fixed) { fixedRing_ = fixed; }
    void SetDecay(float factor) { decay_ = factor; }

    int32_t ProcessInt32(const int32_t* samples, int count, int stride);
    int32_t ProcessInt16(const int16_t* samples, int bytes);  // the first of two interleaved channels
    int32_t TakeLastOutput();
    int32_t ReadHeldMax();

private:
    int32_t Delay(int32_t peak);

    std::vector<int32_t> ring_;
    int readIndex_ = 0;
    int writeIndex_ = 0;
    int32_t lastOutput_ = 0;
    int32_t heldMax_ = 0;
    float decay_ = 0.94f;
    bool fixedRing_ = false;
};
