#include "glisseo/mixing/GlidingGain.h"

#include <algorithm>

#include "glisseo/math/SampleConversion.h"
#include "platform/signal/TargetClones.h"

namespace {

CORVEX_TARGET_CLONES void ScaleSteadily(const int32_t* in, int32_t* out, int count, int32_t gain, int shift) {
    for (int i = 0; i < count; ++i) out[i] = ClampToInt32(int64_t{in[i]} * gain >> shift);
}

CORVEX_TARGET_CLONES void AddSteadily(const int32_t* in, int32_t* sums, int count, int32_t gain, int shift) {
    for (int i = 0; i < count; ++i) sums[i] = ClampToInt32(sums[i] + (int64_t{in[i]} * gain >> shift));
}

}  // namespace

void CGlidingGain::Set(int32_t gain) {
    const int32_t target = gain << (kBits - fractionBits_);
    if (target == target_) return;
    start_ = GetGainAt(0);
    target_ = target;
    position_ = running_ ? 0 : kGlideSamples;
}

void CGlidingGain::Restart() {
    position_ = kGlideSamples;
    running_ = false;
}

int32_t CGlidingGain::GetGainAt(int offset) const {
    return start_ + static_cast<int32_t>((int64_t{target_} - start_) * (position_ + offset) / kGlideSamples);
}

void CGlidingGain::Scale(const int32_t* in, int32_t* out, int count) const {
    const int gliding = std::min(count, kGlideSamples - position_);
    for (int i = 0; i < gliding; ++i) out[i] = ClampToInt32(int64_t{in[i]} * GetGainAt(i) >> kBits);
    ScaleSteadily(in + gliding, out + gliding, count - gliding, target_, kBits);
}

void CGlidingGain::AddScaled(const int32_t* in, int32_t* sums, int count) const {
    const int gliding = std::min(count, kGlideSamples - position_);
    for (int i = 0; i < gliding; ++i) sums[i] = ClampToInt32(sums[i] + (int64_t{in[i]} * GetGainAt(i) >> kBits));
    AddSteadily(in + gliding, sums + gliding, count - gliding, target_, kBits);
}

void CGlidingGain::Advance(int count) {
    position_ = std::min(position_ + count, kGlideSamples);
    running_ = true;
}
