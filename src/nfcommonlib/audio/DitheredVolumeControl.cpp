#include "nfcommonlib/audio/DitheredVolumeControl.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <random>
#include <vector>

namespace {

constexpr double kNepersPerDb = 0.11513044279168297;
constexpr int32_t kMaxGain = 255 * CDitheredVolumeControl::kUnityGain;
constexpr int32_t kSilentGain = 4;  // up to here the output is 0
constexpr int32_t kLowGain = 4096;  // up to here a sample loses so many bits that it needs more dither

constexpr size_t kRandomTableLength = 131072;
constexpr size_t kShapedTableLength = 38793;
constexpr int kShapedMin = -1011, kShapedMax = 987;
constexpr double kShapedDeviation = 240;
constexpr double kShapedFeedback = -0.75;  // neighbours mostly differ in sign

std::vector<int16_t> MakeRandomTable() {
    std::minstd_rand random;
    std::vector<int16_t> table(kRandomTableLength);
    for (int16_t& value : table) value = static_cast<int16_t>((random() >> 8 & 63) - 7);
    return table;
}

std::vector<int16_t> MakeShapedTable() {
    constexpr std::array<int16_t, 14> kBeginning = {0, 5, 5, -18, 23, -44, 55, -70, 118, -160, 199, -248, 295, -330};
    std::mt19937 random;
    std::normal_distribution<double> noise(0, kShapedDeviation * std::sqrt(1 - kShapedFeedback * kShapedFeedback));
    std::vector<int16_t> table(kBeginning.begin(), kBeginning.end());
    double value = table.back();
    while (table.size() < kShapedTableLength) {
        value = kShapedFeedback * value + noise(random);
        table.push_back(static_cast<int16_t>(std::clamp(std::lround(value), long{kShapedMin}, long{kShapedMax})));
    }
    return table;
}

std::span<const int16_t> DitherTable(CDitheredVolumeControl::Dither dither) {
    static const std::vector<int16_t> random = MakeRandomTable(), shaped = MakeShapedTable();
    return dither == CDitheredVolumeControl::Dither::Random ? random : shaped;
}

int32_t GainFromDb(float gainDb) {
    const double gain = std::exp(static_cast<double>(gainDb) * kNepersPerDb) * CDitheredVolumeControl::kUnityGain;
    return gain > 0 ? static_cast<int32_t>(std::min(gain, double{kMaxGain})) : 0;
}

int32_t GainFromFactor(float factor) {
    const float gain = factor * CDitheredVolumeControl::kUnityGain;
    return gain > 0 ? static_cast<int32_t>(std::min(gain, float{kMaxGain})) : 0;
}

// What scales a sample: (gain * sample + dither * ditherFactor + offset) >> shift, in 64 bits.
struct Scaling {
    int64_t gain = 0;
    int64_t ditherFactor = 0;
    int64_t offset = 0;
    int shift = 0;

    int32_t operator()(int32_t sample, int16_t dither) const {
        return static_cast<int32_t>((gain * sample + dither * ditherFactor + offset) >> shift);
    }
};

Scaling ScalingOf(int32_t gain, bool ramping, bool highPrecision) {
    if (gain <= kSilentGain) return {};
    if (highPrecision) return {gain, 2048, 40 * 2048, 17};
    if (gain <= kLowGain) return {gain, 2048, 16383, 17};
    if (ramping) return {gain, 16, 127, 17};
    return {gain >> 7, 16, 127, 10};
}

int32_t NextGain(int32_t gain, int32_t target, int rampShift) {
    const int32_t bias = gain < target ? (1 << rampShift) - 1 : 0;  // so that it also arrives from below
    return gain + ((bias + target - gain) >> rampShift);
}

}  // namespace

CDitheredVolumeControl::CDitheredVolumeControl() : ditherTable_(DitherTable(Dither::Shaped)) {}

void CDitheredVolumeControl::SetTarget(int32_t gain, bool immediate) {
    if (immediate) used_ = false;
    targetGain_ = gain;
    if (!used_) currentGain_ = gain;
}

void CDitheredVolumeControl::SetGainDb(float gainDb) {
    SetTarget(GainFromDb(gainDb), false);
}
void CDitheredVolumeControl::SetGainLinear(float factor) {
    SetTarget(GainFromFactor(factor), false);
}
void CDitheredVolumeControl::SetGainDbImmediate(float gainDb) {
    SetTarget(GainFromDb(gainDb), true);
}
void CDitheredVolumeControl::SetGainLinearImmediate(float factor) {
    SetTarget(GainFromFactor(factor), true);
}
void CDitheredVolumeControl::JumpToTarget() {
    currentGain_ = targetGain_.load();
}
void CDitheredVolumeControl::SetRampShift(int shift) {
    rampShift_ = std::clamp(shift, 0, 20);
}

void CDitheredVolumeControl::Process(int32_t* const* channelData, int channels, int count) {
    if (const Dither requested = requestedDither_; requested != activeDither_) {
        activeDither_ = requested;
        ditherTable_ = DitherTable(requested);
        ditherIndex_ = 0;
    }
    used_ = true;
    const int32_t target = targetGain_;
    int32_t gain = currentGain_;
    int done = 0;
    for (const int rampShift = rampShift_; gain != target && done < count; done++) {
        gain = NextGain(gain, target, rampShift);
        const Scaling scaling = ScalingOf(gain, true, highPrecision_);
        const int16_t dither = ditherTable_[ditherIndex_];
        ditherIndex_ = (ditherIndex_ + 1) % ditherTable_.size();
        for (int channel = 0; channel < channels; channel++) {
            int32_t& sample = channelData[channel][done];
            sample = scaling(sample, dither);
        }
    }
    if (done > 0) currentGain_ = gain;
    if (gain != kUnityGain) Scale(gain, channelData, channels, done, count);
}

// The steady part of a block, in runs that don't cross the end of the dither table.
void CDitheredVolumeControl::Scale(int32_t gain, int32_t* const* channelData, int channels, int begin, int end) {
    const Scaling scaling = ScalingOf(gain, false, highPrecision_);
    while (begin < end) {
        const int run = std::min(end - begin, static_cast<int>(ditherTable_.size() - ditherIndex_));
        const int16_t* dither = &ditherTable_[ditherIndex_];
        for (int channel = 0; channel < channels; channel++) {
            int32_t* samples = channelData[channel] + begin;
            for (int i = 0; i < run; i++) samples[i] = scaling(samples[i], dither[i]);
        }
        begin += run;
        ditherIndex_ = (ditherIndex_ + static_cast<size_t>(run)) % ditherTable_.size();
    }
}
