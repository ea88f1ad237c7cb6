#include "stereogen/clip/composite/CompositeKernels.h"

#include <algorithm>
#include <cmath>

#include "platform/signal/TargetClones.h"

namespace {

inline float limited(float x, float limit) {
    const float below = x < limit ? x : limit;
    return below > -limit ? below : -limit;
}

// A row of known length becomes a vector or two.
template <int kRowLength, class Kernel>
[[gnu::always_inline]] inline void clip_rows(const ClipRows signal, const Kernel kernel) {
    for (int row = 0; row < signal.rows; ++row) {
        const float limit = std::abs(signal.scale * signal.limits[row]);
#pragma GCC ivdep
#pragma GCC unroll 1
        for (int j = 0; j < kRowLength; ++j) {
            const int i = row * kRowLength + j;
            signal.samples[i] = kernel(signal.samples[i], limited(signal.samples[i], limit), i);
        }
    }
}

// The kernel gets the sample, its hard-clipped value and its index.
template <class Kernel>
[[gnu::always_inline]] inline void clip_with(const ClipRows& signal, const Kernel kernel) {
    if (signal.row_length == 4) clip_rows<4>(signal, kernel);
    if (signal.row_length == 8) clip_rows<8>(signal, kernel);
    if (signal.row_length == 16) clip_rows<16>(signal, kernel);
}

}  // namespace

CORVEX_TARGET_CLONES void clip_hard(const ClipRows& signal) {
    clip_with(signal, [](float, float clipped, int) { return clipped; });
}

CORVEX_TARGET_CLONES void clip_hard_residual(const ClipRows& signal, float* memory) {
    clip_with(signal, [memory](float x, float clipped, int i) {
        memory[i] = std::abs(x - clipped);
        return clipped;
    });
}

CORVEX_TARGET_CLONES void clip_compensating(const ClipRows& signal, float* memory, float cap) {
    clip_with(signal, [memory, cap](float x, float clipped, int i) {
        const float over = x - clipped;
        const float regrown = std::abs(over) / (memory[i] + 1e-8f);
        const float regrowth = regrown < cap ? regrown : cap;
        const float advance = limited(over * regrowth / (1 - regrowth), std::abs(clipped));
        memory[i] = std::abs(over + advance);
        return clipped - advance;
    });
}

CORVEX_TARGET_CLONES void clip_partial(const ClipRows& signal, float fraction) {
    clip_with(signal, [extra = fraction - 1](float x, float clipped, int) {
        const float result = clipped - extra * (x - clipped);
        return result * x < 0 ? 0.0f : result;
    });
}
