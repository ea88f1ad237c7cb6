#include "glisseo/dynamics/GainCurve.h"

#include "platform/signal/TargetClones.h"

CORVEX_TARGET_CLONES void ApplyGainCurve(const int32_t* in, const int32_t* gains, int32_t* out, int count) {
    for (int i = 0; i < count; ++i) out[i] = static_cast<int32_t>(int64_t{in[i]} * gains[i] >> 17);
}
