#include "glisseo/math/SampleConversion.h"

#include "platform/signal/TargetClones.h"

CORVEX_TARGET_CLONES void IntToFloat(const int32_t* __restrict in, float* __restrict out, int count, float scale) {
    for (int i = 0; i < count; ++i) out[i] = static_cast<float>(in[i]) * scale;
}

CORVEX_TARGET_CLONES void FloatToInt(const float* __restrict in, int32_t* __restrict out, int count, float scale) {
    constexpr float kLimit = 2147483648.0f;
    for (int i = 0; i < count; ++i) {
        const float value = in[i] * scale;
        const float inside = value < kLimit ? (value > -kLimit ? value : -kLimit) : 0.0f;
        const int32_t truncated = static_cast<int32_t>(inside);
        out[i] = value < kLimit ? truncated : INT32_MAX;
    }
}

CORVEX_TARGET_CLONES void AddSamples(const int32_t* first, const int32_t* second, int32_t* sum, int count) {
    for (int i = 0; i < count; ++i) sum[i] = ClampToInt32(int64_t{first[i]} + second[i]);
}
