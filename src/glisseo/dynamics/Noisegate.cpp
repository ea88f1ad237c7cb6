#include "glisseo/dynamics/Noisegate.h"

#include <algorithm>
#include <cmath>

#include "glisseo/dynamics/CommonCoreFunctions.h"

void CNoisegate::SetThreshold(int index) {
    constexpr double kDecibelStep = 1.12246204830937;  // 2^(1/6)
    threshold_ = static_cast<int32_t>(
        std::min<int64_t>(int64_t{TruncateToInt32(std::pow(kDecibelStep, index + 90))} * 32, INT32_MAX));
}

// Every fourth sample: the level follows the detector's peaks, up fast and down slowly. When these have fallen to less
// than half of it, as at the end of a sound, it falls several times as fast as beside smaller changes, where the gain
// would flutter.
void CNoisegate::UpdateLevel(int32_t threshold) {
    const int64_t peak = std::min(std::max(peakHold_, envelope_), threshold);
    int64_t level = level_;
    if (peak > level) {
        level += std::max<int64_t>((peak - level) * riseSpeed >> 10, 1);
    } else if (2 * peak < level && level > 1024) {
        level -= std::max<int64_t>(fallSpeed * level >> 13, 1);
    }
    level += (peak - level) * fallSpeed >> 15;
    level = std::min<int64_t>(level, threshold);
    level_ = static_cast<int32_t>(std::max(level, int64_t{floorFraction} * threshold >> 12));

    constexpr int kDecayShift = 9;
    peakHold_ = static_cast<int32_t>(peak - (peak >> kDecayShift));
    if (peakHold_ == peak && peak > 32) --peakHold_;
}

void CNoisegate::Process(int32_t* const* channels, int channelCount, const int32_t* detector, int32_t detectorGain,
                         int count) {
    // A lower threshold meets the old level for up to three samples; the smoothed gain hides that.
    const int32_t threshold = std::max(threshold_, 1);
    const int64_t gainScale = int64_t{0x7FFFFFFF / threshold} * 8;
    const int64_t k = detectorPrescale ? detectorGain >> 8 : detectorGain;
    for (int i = 0; i < count; ++i) {
        const int64_t level = std::min<int64_t>(std::abs(detector[i] * k >> 10), INT32_MAX);
        envelope_ += (static_cast<int32_t>(level) - envelope_) >> 4;
        if ((phase_++ & 3) == 0) UpdateLevel(threshold);
        gain1_ += (static_cast<int32_t>(level_ * gainScale >> 15) - gain1_) >> gainSmoothingShift;
        gain2_ += (gain1_ - gain2_) >> gainSmoothingShift;
        for (int c = 0; c < channelCount; ++c) {
            const int64_t once = int64_t{channels[c][i]} * gain2_ >> 19;
            channels[c][i] = static_cast<int32_t>(once * gain2_ >> 19);
        }
    }
    phase_ &= 3;
}
