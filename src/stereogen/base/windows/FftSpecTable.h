#pragma once

#include <complex>

#include "platform/signal/RealFft.h"

// The real transforms of the generator by order (length 2^order), shared by all threads. Call setup before audio runs:
// it plans them all, which takes a while.
//
// A spectrum has 2^order / 2 + 1 complex bins and stands in a float buffer of 2^order + 2 floats. Forward transforms
// are unscaled, inverse ones divide by the length.
class FftSpecTable {
public:
    static constexpr int kMaxOrder = 16;

    // False when there is no memory for the plans; the generator can't run then.
    [[nodiscard]] static bool setup();
    static const platform::CRealFft& get(int order);  // 1 to kMaxOrder
};

void fft_forward(const float* source, float* spectrum, int order);  // may be the same buffer
void fft_inverse(const float* spectrum, float* destination, int order);

// The same where only so many of the lowest bins count: all, or those of half the length or less. Only these are
// written and read, which makes changes of the rate cheaper.
void fft_forward(const float* source, float* spectrum, int order, int bins);
void fft_inverse(const float* spectrum, float* destination, int order, int bins);

// 2^from_order samples become 2^to_order samples of the same duration. Their amplitude is multiplied by the ratio of
// the lengths, old to new. Work takes the shorter spectrum. The buffers may be the same.
void fft_resample(const float* source, int from_order, float* destination, int to_order, float* work);

// The buffer's 2^order * factor samples become 2^order samples, low-passed and factor times as large; with
// spectrum_only the long spectrum is left in the buffer instead. The factor is 2 or 4.
void fft_downsample(float* buffer, int order, int factor, bool spectrum_only);

// 2^order samples become 2^order * factor samples of 1 / factor of the amplitude. The buffer holds two floats more.
void fft_upsample(float* buffer, int order, int factor);
