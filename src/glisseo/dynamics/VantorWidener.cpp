#include "glisseo/dynamics/VantorWidener.h"

#include <algorithm>
#include <cmath>

#include "glisseo/math/FixedPower.h"
#include "glisseo/math/SampleConversion.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

constexpr int32_t kEqual = 4096;  // as much side as mid
constexpr int32_t kLongestSilence = 0xFFFFFF;
constexpr int kUpdateInterval = 17;  // samples
constexpr int kGlideSteps = 256;     // updates in which moved limits change the gain by a factor of e

int32_t SpeedOf(int32_t index, double atMiddle) {
    return TruncateToInt32(std::pow(8.0, (index - 50) / 50.0) * atMiddle);
}

}  // namespace

void CVantorWidener::Power::Add(int64_t sample) {
    const auto square = static_cast<int32_t>(std::min<int64_t>(sample * sample, INT32_MAX));
    first += (square - first) >> 8;
    second += (first - second) >> 8;
}

int32_t CVantorWidener::Power::GetLevel() const {
    return static_cast<int32_t>(std::sqrt(static_cast<float>(second)));
}

// What is the same for all samples of a call.
struct CVantorWidener::Targets {
    int32_t width;
    int32_t wide, narrow;  // outside of these the gain moves faster
    int32_t silenceStep;
    int32_t silenceLimit;
};

void CVantorWidener::Init(int sampleRate, bool samples24) {
    *this = {};
    sampleRate_ = sampleRate;
    samples24_ = rms_.samples24 = samples24;
    rms_.SetWindow(256);
}

void CVantorWidener::ApplySettings(const VantorWidenerSettings& settings) {
    narrowingSpeed_ = SpeedOf(settings.attack, 1024);
    wideningSpeed_ = SpeedOf(settings.release, 512);
    target_ = TruncateToInt32(WidthCurve(static_cast<float>(settings.targetWidth)) * 40.96);
    maximumGain_ = TruncateToInt32(DbToGain<double>(settings.maxGain) * kUnityGain);
    minimumGain_ = TruncateToInt32(kUnityGain / DbToGain<double>(settings.maxAttenuation));
}

void CVantorWidener::UpdateGain(const Targets& targets) {
    const int32_t mid = mid_.GetLevel(), side = side_.GetLevel();
    const int64_t ratio = mid <= 10 ? 0 : int64_t{side} * 4096 / mid;
    const int64_t width = (gain_ >> 7) * ratio >> 10;
    const auto count = [&targets](int32_t& silence, bool present) {
        silence = present ? 0 : std::min(silence + targets.silenceStep, kLongestSilence);
    };
    count(midSilence_, mid >= 10);
    count(sideSilence_, side >= 10 && width >= 512);

    const bool programme = midSilence_ < targets.silenceLimit && sideSilence_ < targets.silenceLimit;
    // Limits that have moved past the gain are approached, since a jump of the side signal clicks.
    const int32_t step = gain_ / kGlideSteps;
    const int32_t highest = std::max(maximumGain_, gain_ - step), lowest = std::min(minimumGain_, gain_ + step);
    const int64_t part = gain_ >> 4;
    const auto narrowing = static_cast<int32_t>(part * narrowingSpeed_ >> (width > targets.wide ? 16
                                                                           : programme          ? 18
                                                                                                : 20));
    if (width > targets.width)
        gain_ -= narrowing;
    else if (programme && width < targets.width)
        gain_ += static_cast<int32_t>(part * wideningSpeed_ >> (width < targets.narrow ? 16 : 18));
    else if (!programme && gain_ > kUnityGain)
        gain_ -= narrowing;
    gain_ = std::max(std::min(gain_, highest), lowest);
}

void CVantorWidener::Process(int32_t* const* channels, int count) {
    int32_t* const left = channels[0];
    int32_t* const right = channels[1];
    rms_.ProcessStereo(left, right, count);
    const bool quiet = std::min(rms_.GetFirstLevel(), rms_.GetSecondLevel()) < 256;
    const Targets targets{quiet ? std::min(target_, kEqual) : target_, TruncateToInt32(1.3 * target_),
                          TruncateToInt32(0.7 * target_), std::max(count / 16, 1), sampleRate_ / 16 / 2};
    const int shift = samples24_ ? 10 : 2;
    for (int i = 0; i < count; ++i) {
        const int64_t sum = int64_t{left[i]} + right[i], difference = int64_t{left[i]} - right[i];
        side_.Add(difference >> shift);
        mid_.Add(sum >> shift);
        if (--countdown_ < 0) {
            countdown_ = kUpdateInterval - 1;
            UpdateGain(targets);
        }
        const int64_t side = (difference >> 1) * gain_ >> 17;
        left[i] = ClampToInt32((sum >> 1) + side);
        right[i] = ClampToInt32((sum >> 1) - side);
    }
}
