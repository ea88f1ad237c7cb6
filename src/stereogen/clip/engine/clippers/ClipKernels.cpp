#include "stereogen/clip/engine/clippers/ClipKernels.h"

#include "platform/signal/TargetClones.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

inline float clamped(float sample, float ceiling, ClipLimits limits) {
    return vec::bounded(sample, -limits.negative * ceiling, limits.positive * ceiling);
}

}  // namespace

void clamp_1x(float* signal, const float* ceiling, int count, ClipLimits limits) {
    clip_copy_1x(signal, signal, ceiling, count, limits);
}

CORVEX_TARGET_CLONES void clip_copy_1x(const float* signal, float* clipped, const float* ceiling, int count,
                                       ClipLimits limits) {
    for (int i = 0; i < count; ++i) clipped[i] = clamped(signal[i], ceiling[i], limits);
}

CORVEX_TARGET_CLONES void hard_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits,
                                       float* memory) {
    for (int i = 0; i < count; ++i) {
        const float clipped = clamped(signal[i], ceiling[i], limits);
        memory[i] = std::abs(signal[i] - clipped);
        signal[i] = clipped;
    }
}

CORVEX_TARGET_CLONES void knee_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory,
                                       float cap) {
    for (int i = 0; i < count; ++i) {
        const float clipped = clamped(signal[i], ceiling[i], limits);
        const float overshoot = signal[i] - clipped;
        const float given_back = vec::lesser(std::abs(overshoot) / (memory[i] + 1), cap);
        const float deeper =
            vec::bounded(overshoot * given_back / (1 - given_back), -std::abs(clipped), std::abs(clipped));
        signal[i] = clipped - deeper;
        memory[i] = std::abs(overshoot + deeper);
    }
}
