#include "glisseo/dynamics/NewAgc.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "glisseo/dynamics/Agc.h"
#include "glisseo/dynamics/GainCurve.h"
#include "glisseo/math/FixedPower.h"

namespace {

constexpr int32_t kAgePerSample = 256, kHoldLimit = kAgePerSample * 44100;  // a second
constexpr int32_t kQuietestLevel = 16;
constexpr int kHeldPercent = 33;  // of the held level counts, -9.6 dB

uint8_t ToMeter(double ratio, double offset, double stepsPerDecade) {
    return CCommonCoreFunctions::ClampU8(
        TruncateToInt32(CCommonCoreFunctions::SafeLog10(ratio) * stepsPerDecade + offset));
}

int32_t Invert(int32_t gain) {
    return TruncateToInt32(0x1p34 / std::max(gain, 1));
}

}  // namespace

void CNewAgc::Reset() {
    squares_ = {};
    windowPosition_ = 0;
    gain = std::min(resetGain, maximumGain);
    mappedMaximumGain_ = Map(maximumGain);
    mappedGain_ = Map(gain);
    inverseGain_ = Invert(mappedGain_);
    const auto slotCount = static_cast<int32_t>(slots_.size());
    for (int32_t i = 0; i < slotCount; ++i) slots_[static_cast<size_t>(i)] = {0, i * (kHoldLimit / slotCount)};
    smoothedLevel_ = 0;
    smoothed1_ = smoothed2_ = kUnityGain;
}

double CNewAgc::SetRatio(double ratio) {
    ratioExponent = RatioExponent(ratio);
    return ratio < 0 ? 0 : 1 / ratio;
}

int32_t CNewAgc::Map(int32_t value) const {
    if (ratioExponent == kUnityExponent || (belowUnitySwitch && value < kUnityGain)) return value;
    return FixedPower(value, ratioExponent);
}

CNewAgc::Scale CNewAgc::GetScale() const {
    Scale scale{targetLevel, 4};
    while (scale.target > 0x8000) {
        scale.target >>= 4;
        scale.shift += 4;
    }
    return scale;
}

// A level counts in steps of 2^(shift - 4). They change with the target, and what is kept of earlier levels with them.
void CNewAgc::SetShift(int shift) {
    const int finer = std::exchange(shift_, shift) - shift;  // bits
    if (finer == 0) return;
    const auto convert = [](auto& value, int bits) { value = bits > 0 ? value << bits : value >> -bits; };
    for (int64_t& sum : squares_) convert(sum, 2 * finer);
    convert(smoothedLevel_, finer);
    for (HoldSlot& slot : slots_) convert(slot.level, finer);
}

// The largest level of about the last second: eight slots that expire one after another. Above a rise speed of 64 they
// live shorter in proportion, down to a sixteenth of a second, or a fast release would only wait for them.
int32_t CNewAgc::GetHeldLevel(int32_t level) {
    const int32_t step = kWindow * std::clamp(4 * riseSpeed, kAgePerSample, 16 * kAgePerSample);
    int32_t held = 0;
    for (HoldSlot& slot : slots_) {
        slot.level = std::max(slot.level, level);
        slot.age += step;
        if (slot.age > kHoldLimit) slot = {0, 0};
        held = std::max(held, slot.level);
    }
    return held;
}

// One window's part of the way to the wanted gain, as the speeds say. The last 6 dB up take twice as long, and all of
// the way up four times as long while the gate is slow.
void CNewAgc::MoveGain(int32_t wanted) {
    if (gain < wanted && gateMode != CAgc::kGateFrozen) {
        const int32_t speed = gateMode == CAgc::kGateSlow  ? riseSpeed >> 2
                              : 2 * int64_t{gain} > wanted ? riseSpeed >> 1
                                                           : riseSpeed;
        // A very low gain would never get away from where it is without the 1.
        const int64_t limit = std::max<int64_t>(int64_t{gain >> 10} * riseSpeed >> 4, 1);
        if (gain < maximumGain) gain += static_cast<int32_t>(std::min(limit, (int64_t{wanted} - gain) * speed >> 16));
    } else if (gain > wanted) {
        gain += static_cast<int32_t>((int64_t{wanted} - gain) * fallSpeed >> 14);
    }
    if (gain > maximumGain) gain -= gain >> 8;
    gain = std::max(gain, 1);
}

void CNewAgc::UpdateWindow(int32_t target, int channels) {
    int32_t level = 0;
    for (int j = 0; j < channels; ++j) {
        int64_t& sum = squares_[static_cast<size_t>(j)];
        level += TruncateToInt32(std::sqrt(static_cast<double>(sum) / kWindow)) * 16;
        sum = 0;
    }
    level = std::max(level / std::min(channels, 3), kQuietestLevel);
    smoothedLevel_ += (level - smoothedLevel_) >> 1;
    const auto held = static_cast<int32_t>(int64_t{GetHeldLevel(smoothedLevel_)} * kHeldPercent / 100);
    const int32_t used = std::max(level, held);

    // Far above the target the factor would become 0, and with it the gain.
    const int32_t factor = std::max(std::min(0x40000000 / used, 0x0FFFFFFF) >> 10, 1);
    const int32_t wanted = (target >> 3) * factor;
    MoveGain(wanted);
    mappedGain_ = Map(gain);
    usedLevel_ = used;
    wantedGain_ = wanted;
}

void CNewAgc::Process(const int32_t* const* inputs, int32_t* const* outputs, const int32_t* const* sideChain,
                      int channels, int count) {
    channels = std::min(channels, kMaxChannels);
    if (channels <= 0) return;
    const Scale scale = GetScale();
    SetShift(scale.shift);
    mappedMaximumGain_ = Map(maximumGain);
    std::array<int32_t, kWindow> gains;
    for (int done = 0; done < count;) {
        const int length = std::min(kWindow - windowPosition_, count - done);
        for (int j = 0; j < channels; ++j) {
            int64_t sum = 0;
            for (int i = done; i < done + length; ++i) {
                const int64_t sample = sideChain[j][i] >> scale.shift;
                sum += sample * sample;
            }
            squares_[static_cast<size_t>(j)] += sum;
        }
        windowPosition_ += length;
        const bool full = windowPosition_ == kWindow;
        for (int i = 0; i < length; ++i) {
            if (full && i == length - 1) UpdateWindow(scale.target, channels);
            smoothed1_ += (mappedGain_ - smoothed1_) >> 6;
            smoothed2_ += (smoothed1_ - smoothed2_) >> 6;
            gains[static_cast<size_t>(i)] = smoothed2_;
        }
        if (full) windowPosition_ = 0;
        for (int j = 0; j < channels; ++j) ApplyGainCurve(inputs[j] + done, gains.data(), outputs[j] + done, length);
        done += length;
    }
    inverseGain_ = Invert(mappedGain_);
}

// --- Idle: no program switches these on ---

uint8_t CNewAgc::GetLevelMeter() const {
    return ToMeter(usedLevel_ * 0x1p-15, 249, 80);
}
uint8_t CNewAgc::GetTargetGainMeter() const {
    return ToMeter(wantedGain_ * 0x1p-20, 249, 80);
}
uint8_t CNewAgc::GetReductionMeter() const {
    return ToMeter(mappedGain_ / (mappedMaximumGain_ + 0.01), 0, -140);
}
