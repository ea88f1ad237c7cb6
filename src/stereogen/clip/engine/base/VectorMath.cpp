#include "stereogen/clip/engine/base/VectorMath.h"

#include "platform/signal/TargetClones.h"

namespace vec {

CORVEX_TARGET_CLONES void add(const float* a, const float* b, float* sum, int count) {
    for (int i = 0; i < count; ++i) sum[i] = a[i] + b[i];
}

CORVEX_TARGET_CLONES void subtract(const float* a, const float* b, float* difference, int count) {
    for (int i = 0; i < count; ++i) difference[i] = a[i] - b[i];
}

CORVEX_TARGET_CLONES void multiply(float* values, const float* gains, int count) {
    for (int i = 0; i < count; ++i) values[i] *= gains[i];
}

void scale(float* values, float gain, int count) {
    for (int i = 0; i < count; ++i) values[i] *= gain;
}

void mix(float* values, const float* other, float other_share, int count) {
    for (int i = 0; i < count; ++i) values[i] = mix(values[i], other[i], other_share);
}

CORVEX_TARGET_CLONES float sum(const float* values, int count) {
    return sum_of(count, [=](int i) { return values[i]; });
}

CORVEX_TARGET_CLONES float energy(const float* values, int count) {
    return sum_of(count, [=](int i) { return values[i] * values[i]; });
}

CORVEX_TARGET_CLONES float largest(const float* values, int count) {
    return largest_of(count, 0, [=](int i) { return values[i]; });
}

CORVEX_TARGET_CLONES void magnitudes(const float* spectrum, float* out, int bins) {
    for (int k = 0; k < bins; ++k) out[k] = magnitude(spectrum, k);
}

}  // namespace vec
