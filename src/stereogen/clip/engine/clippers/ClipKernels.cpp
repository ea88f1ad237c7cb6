#include "stereogen/clip/engine/clippers/ClipKernels.h"

#include "platform/signal/TargetClones.h"
#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

// Calls clip(index, ceiling) for every sample.
template <int kRate, class Clip>
[[gnu::always_inline]] inline void for_samples(const float* ceiling, int count, Clip clip) {
    for (int base = 0; base < count; ++base) {
        const float limit = ceiling[base];
        for (int phase = 0; phase < kRate; ++phase) clip(kRate * base + phase, limit);
    }
}

inline float clamped(float sample, float ceiling, ClipLimits limits) {
    return vec::bounded(sample, -limits.negative * ceiling, limits.positive * ceiling);
}

inline float folded(float sample, float limit, float floor) {
    sample = vec::lesser(sample, vec::greater(2 * limit - sample, floor));
    return vec::greater(sample, vec::lesser(-2 * limit - sample, -floor));
}

inline void hard_clip(float& sample, float& memory, float ceiling, ClipLimits limits) {
    const float clipped = clamped(sample, ceiling, limits);
    memory = std::abs(sample - clipped);
    sample = clipped;
}

inline void knee_clip(float& sample, float& memory, float ceiling, ClipLimits limits, float cap) {
    const float clipped = clamped(sample, ceiling, limits);
    const float overshoot = sample - clipped;
    const float given_back = vec::lesser(std::abs(overshoot) / (memory + 1), cap);
    const float deeper = vec::bounded(overshoot * given_back / (1 - given_back), -std::abs(clipped), std::abs(clipped));
    sample = clipped - deeper;
    memory = std::abs(overshoot + deeper);
}

}  // namespace

void clamp_1x(float* signal, const float* ceiling, int count, ClipLimits limits) {
    clip_copy_1x(signal, signal, ceiling, count, limits);
}

CORVEX_TARGET_CLONES void clip_copy_1x(const float* signal, float* clipped, const float* ceiling, int count,
                                       ClipLimits limits) {
    for_samples<1>(ceiling, count, [=](int i, float limit) { clipped[i] = clamped(signal[i], limit, limits); });
}

void clip_2x(float* signal, const float* ceiling, int count, ClipLimits limits) {
    for_samples<2>(ceiling, count, [=](int i, float limit) { signal[i] = clamped(signal[i], limit, limits); });
}

void clip_4x(float* signal, const float* ceiling, int count, ClipLimits limits) {
    for_samples<4>(ceiling, count, [=](int i, float limit) { signal[i] = clamped(signal[i], limit, limits); });
}

void foldback_clip_1x(float* signal, const float* ceiling, int count, float level, float floor) {
    for_samples<1>(ceiling, count,
                   [=](int i, float limit) { signal[i] = folded(signal[i], level * limit, floor * limit); });
}

void foldback_clip_2x(float* signal, const float* ceiling, int count, float level, float floor) {
    for_samples<2>(ceiling, count,
                   [=](int i, float limit) { signal[i] = folded(signal[i], level * limit, floor * limit); });
}

CORVEX_TARGET_CLONES void hard_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits,
                                       float* memory) {
    for_samples<1>(ceiling, count, [=](int i, float limit) { hard_clip(signal[i], memory[i], limit, limits); });
}

CORVEX_TARGET_CLONES void hard_clip_4x(float* signal, const float* ceiling, int count, ClipLimits limits,
                                       float* memory) {
    for_samples<4>(ceiling, count, [=](int i, float limit) { hard_clip(signal[i], memory[i], limit, limits); });
}

CORVEX_TARGET_CLONES void knee_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory,
                                       float cap) {
    for_samples<1>(ceiling, count, [=](int i, float limit) { knee_clip(signal[i], memory[i], limit, limits, cap); });
}

CORVEX_TARGET_CLONES void knee_clip_4x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory,
                                       float cap) {
    for_samples<4>(ceiling, count, [=](int i, float limit) { knee_clip(signal[i], memory[i], limit, limits, cap); });
}
