#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "glisseo/mixing/Delay.h"

// Cascade of up to six one-pole filters.
class CBassClipperFilter {
public:
    enum Kind { kLowPass, kHighPass };

    virtual ~CBassClipperFilter() = default;

    void Set(Kind kind, int32_t coefficient, int order);  // coefficient in 1/4096; what it holds of the signal stays
    void Process(int32_t* samples, int count);
    void Reset() { states_ = {}; }

private:
    Kind kind_ = kLowPass;
    int32_t coefficient_ = 0;
    int order_ = 0;
    std::array<int64_t, 6> states_{};
};

// Clips bass only: what a clipper would take away passes a low-pass filter before it is taken away, so that no high
// distortion products remain.
class CBassClipper {
public:
    explicit CBassClipper(int maximumBlock);
    virtual ~CBassClipper() = default;

    // Kind 0 is off; 1, 2 and 3 are ever less steep and delay ever less. The sample rate isn't used.
    void SetMode(int sampleRate, int32_t level, int kind);
    static int DelayOf(int kind);  // samples
    int GetDelay() const { return DelayOf(kind_); }
    void ResetState();

    // In and out may be the same. The side signal, which may be absent, is only delayed.
    void Process(const int32_t* input, const int32_t* sideInput, int32_t* output, int32_t* sideOutput, int count);

private:
    void ProcessPiece(const int32_t* input, int32_t* output, int count);

    int32_t level_ = 0;
    int kind_ = 0;
    CBassClipperFilter filter_;
    CDelay mainDelay_;
    CDelay sideDelay_;
    std::vector<int32_t> correction_;
};
