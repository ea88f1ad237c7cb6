#pragma once

#include <cstdint>

// Cross-fader: fades an input in and out over what the output buffers hold.
class CSeamlessMixer {
public:
    static constexpr int32_t kUnity = 0x1000000;

    void SetTarget(int32_t gain) { target_ = gain; }  // 0 to kUnity
    void SetStep(int32_t perSample) { step_ = perSample; }
    int32_t GetGain() const { return gain_; }

    void Process(int32_t* const* output, const int32_t* const* input, int count, int channels);

private:
    int32_t gain_ = 0;
    int32_t target_ = 0;
    int32_t step_ = 512;
};
