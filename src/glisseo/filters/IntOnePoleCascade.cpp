#include "glisseo/filters/IntOnePoleCascade.h"

#include <algorithm>

#include "glisseo/math/SampleConversion.h"

namespace {

constexpr int kSmoothingShift = 10;

}  // namespace

void CIntOnePoleCascade::Init(int start, int stages) {
    target_ = smoothed_ = start;
    stages_ = std::clamp(stages, 0, kMaxStages);
    states_.fill(0);
}

void CIntOnePoleCascade::SetTarget(int32_t frequency) {
    target_ = std::clamp(frequency, 0, kWideOpen);
}

template <bool kHighPass>
void CIntOnePoleCascade::Run(const int32_t* in, int32_t* out, int count) {
    const int32_t target = target_;
    for (int i = 0; i < count; ++i) {
        smoothed_ += (target - smoothed_) >> kSmoothingShift;
        const double share = static_cast<double>(smoothed_) / kWideOpen;
        double value = in[i];
        for (int stage = 0; stage < stages_; ++stage) {
            double& state = states_[static_cast<size_t>(stage)];
            state += (value - state) * share;
            value = state;
        }
        out[i] = SaturateToInt32(kHighPass ? in[i] - value : value);
    }
}

template void CIntOnePoleCascade::Run<false>(const int32_t*, int32_t*, int);
template void CIntOnePoleCascade::Run<true>(const int32_t*, int32_t*, int);
