#pragma once

#include <vector>

#include "glisseo/fft/RaisedCosineWindow.h"
#include "platform/signal/RealFft.h"

// Applies a gain to every bin of a signal's short-time spectrum, in frames that overlap by three quarters. Gains may
// change with every call. With all of them 1 the signal comes out 1.06 times as large: half a dB, which doesn't show in
// the equaliser's preview.
class CFftEqStage {
public:
    virtual ~CFftEqStage() = default;

    void Init(int order);  // a hop is 2^order samples, a frame four of them
    int GetHopSize() const { return length_ / 4; }
    int GetBinCount() const { return length_ / 2 + 1; }

    // One hop; in and out may be the same. Adds its delay to the latency.
    void Process(const float* in, float* out, const float* gains, int* latency = nullptr);

private:
    int length_ = 0;
    platform::CRealFft fft_{2};
    CRaisedCosineWindow analysisWindow_, synthesisWindow_;
    std::vector<float> history_, frame_, spectrum_, sum_;
};
