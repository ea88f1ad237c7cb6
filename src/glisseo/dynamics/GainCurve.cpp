#include "glisseo/dynamics/GainCurve.h"

#include "glisseo/math/SampleConversion.h"
#include "platform/signal/TargetClones.h"

CORVEX_TARGET_CLONES void ApplyGainCurve(const int32_t* in, const int32_t* gains, int32_t* out, int count) {
    for (int i = 0; i < count; ++i) out[i] = ClampToInt32(int64_t{in[i]} * gains[i] >> 17);
}
