#pragma once

#include <cstdint>

// Fixed-point gain that goes to a new value in a straight line over 1024 samples, so that a control can be moved on the
// air. One gain may serve several channels: scale each of them, then advance once. Results saturate.
class CGlidingGain {
public:
    // A gain of 2^fractionBits is unity, which it starts with. At most 16 bits; gains stay below 2^14.
    explicit CGlidingGain(int fractionBits) : fractionBits_(fractionBits) {}

    void Set(int32_t gain);  // glides once audio has passed, jumps before that
    void Restart();          // the next audio has nothing to do with the last

    void Scale(const int32_t* in, int32_t* out, int count) const;  // in and out may be the same
    void AddScaled(const int32_t* in, int32_t* sums, int count) const;
    void Advance(int count);

private:
    static constexpr int kGlideSamples = 1024;
    static constexpr int kBits = 16;  // of the fraction, inside

    int32_t GetGainAt(int offset) const;

    int fractionBits_;
    int32_t start_ = 1 << kBits;
    int32_t target_ = 1 << kBits;
    int position_ = kGlideSamples;
    bool running_ = false;
};
