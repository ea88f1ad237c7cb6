#pragma once

#include <complex>
#include <cstdint>

// What the generator tells its owner. The calls come from threads of the generator, which wait for them to return. The
// object lives longer than the handle.
class QuillonExternalCallbacks {
public:
    virtual ~QuillonExternalCallbacks() = default;

    // kind: 2 information, 3 warning, 4 error, 5 critical; others are not for the log.
    virtual void OnLogMessage(uint32_t kind, const char* text) = 0;

    // A piece of the finished composite, in order and without gaps, when there are worker threads. The real part of a
    // frame is the composite (1 is 100 % modulation), the imaginary part its second channel, which is the same one
    // unless the generator puts out left and right. pilotReference is for others to lock to: a sine of amplitude 1 in
    // step with the composite's pilot, whatever level that has, and also while it is off.
    virtual void OnOutputBlock(const std::complex<float>* frames, const float* pilotReference, float sampleRate,
                               int frameCount) = 0;
};
