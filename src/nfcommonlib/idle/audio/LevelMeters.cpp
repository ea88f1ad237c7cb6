#include "nfcommonlib/idle/audio/LevelMeters.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

int32_t Magnitude(int32_t value) {
    return value == INT32_MIN ? INT32_MAX : std::abs(value);
}

}  // namespace

int32_t GetMinMaxInt(int32_t* max, int32_t* min, const int32_t* samples, int stride, int count) {
    int32_t highest = max ? *max : 0;
    int32_t lowest = min ? *min : 0;
    stride = std::max(stride, 1);
    for (int i = 0, n = count / stride; i < n; i++) {
        highest = std::max(highest, samples[i * stride]);
        lowest = std::min(lowest, samples[i * stride]);
    }
    if (max) *max = highest;
    if (min) *min = lowest;
    return std::max(highest, lowest == INT32_MIN ? INT32_MAX : -lowest);
}

int32_t GetMinMaxInt1(int32_t* max, int32_t* min, const int32_t* samples, int count) {
    return GetMinMaxInt(max, min, samples, 1, count);
}

int32_t GetPeakAbsInt(int32_t* peak, const int32_t* samples, int count) {
    int32_t largest = peak ? *peak : 0;
    for (int i = 0; i < count; i++) largest = std::max(largest, Magnitude(samples[i]));
    if (peak) *peak = largest;
    return largest;
}

int32_t PeakHoldUpdate(PeakHold& hold, int32_t value) {
    if (value != 0) {
        hold.value = value;
        hold.countdown = hold.holdCount;
        return value;
    }
    if (hold.countdown == 0) return 0;
    hold.countdown--;
    return hold.value;
}

void CGetPeak_Delayed::SetDelay(int blocks) {
    const int length = static_cast<int>(ring_.size());
    if (fixedRing_) {
        if (length == 0) return;
        writeIndex_ %= length;
        readIndex_ = (2 * length + writeIndex_ - std::clamp(blocks, 0, length) - 1) % length;
    } else if (blocks != length) {
        ring_.assign(static_cast<size_t>(std::max(blocks, 0)), 0);
        readIndex_ = 0;
        writeIndex_ = std::max(blocks - 1, 0);
    }
}

int32_t CGetPeak_Delayed::Delay(int32_t peak) {
    if (ring_.empty()) return peak;
    const int length = static_cast<int>(ring_.size());
    ring_[writeIndex_] = peak;
    const int32_t output = ring_[readIndex_];
    writeIndex_ = (writeIndex_ + 1) % length;
    readIndex_ = (readIndex_ + 1) % length;
    return output;
}

int32_t CGetPeak_Delayed::ProcessInt32(const int32_t* samples, int count, int stride) {
    int32_t peak = 0;
    for (int i = 0; i < count; i++) peak = std::max(peak, Magnitude(samples[i * stride]));
    lastOutput_ = Delay(peak);
    heldMax_ = std::max(heldMax_, lastOutput_);
    return lastOutput_;
}

int32_t CGetPeak_Delayed::ProcessInt16(const int16_t* samples, int bytes) {
    int32_t peak = 0;
    for (int i = 0; i < bytes / 8; i++) peak = std::max(peak, std::abs(int32_t{samples[i * 2]}));
    const int32_t output = Delay(peak);
    lastOutput_ = ring_.empty() ? std::max(lastOutput_, output) : output;
    heldMax_ = std::max(heldMax_, output);
    return output;
}

int32_t CGetPeak_Delayed::TakeLastOutput() {
    return std::exchange(lastOutput_, 0);
}

int32_t CGetPeak_Delayed::ReadHeldMax() {
    const int32_t held = heldMax_;
    heldMax_ = static_cast<int32_t>(std::floor(static_cast<float>(held) * decay_));
    return held;
}
