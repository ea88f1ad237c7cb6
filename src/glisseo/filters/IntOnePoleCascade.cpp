#include "glisseo/filters/IntOnePoleCascade.h"

#include <algorithm>

#include "glisseo/math/SampleConversion.h"
#include "platform/signal/TargetClones.h"

namespace {

constexpr int kSmoothingShift = 10;

// A sample waits for the one before it in each stage, so the stages stay in registers, and the share that a stage keeps
// is multiplied beside the one that it takes.
template <bool kHighPass>
[[gnu::always_inline]] inline void Run(CIntOnePoleCascade::State& state, int32_t target, const int32_t* in,
                                       int32_t* out, int count) {
    CIntOnePoleCascade::State s = state;
    for (int i = 0; i < count; ++i) {
        s.frequency += (target - s.frequency) >> kSmoothingShift;
        const double share = static_cast<double>(s.frequency) / CIntOnePoleCascade::kWideOpen, kept = 1 - share;
        double value = in[i];
#pragma GCC unroll 5
        for (double& stage : s.stages) value = stage = kept * stage + share * value;
        out[i] = SaturateToInt32(kHighPass ? in[i] - value : value);
    }
    state = s;
}

CORVEX_TARGET_CLONES void LowPass(CIntOnePoleCascade::State& state, int32_t target, const int32_t* in, int32_t* out,
                                  int count) {
    Run<false>(state, target, in, out, count);
}

CORVEX_TARGET_CLONES void HighPass(CIntOnePoleCascade::State& state, int32_t target, const int32_t* in, int32_t* out,
                                   int count) {
    Run<true>(state, target, in, out, count);
}

}  // namespace

void CIntOnePoleCascade::Init(int start) {
    target_ = start;
    state_ = {.frequency = start};
}

void CIntOnePoleCascade::SetTarget(int32_t frequency) {
    target_ = std::clamp(frequency, 0, kWideOpen);
}

void CIntOnePoleCascade::ProcessLowPass(const int32_t* in, int32_t* out, int count) {
    LowPass(state_, target_, in, out, count);
}

void CIntOnePoleCascade::ProcessHighPass(const int32_t* in, int32_t* out, int count) {
    HighPass(state_, target_, in, out, count);
}
