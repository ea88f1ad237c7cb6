#include "glisseo/detectors/SimpleStereoDetector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace {

constexpr double kLowSplitHz = 200;
constexpr double kHighSplitHz = 2000;
constexpr int kMeasuredFrames = 256;  // samples

float OnePoleFactor(double frequency, int sampleRate) {
    return static_cast<float>(1 - std::exp(-2 * std::numbers::pi * frequency / sampleRate));
}

}  // namespace

void CSimpleStereoDetector::Init(bool samples24, int sampleRate, int rmsWindow) {
    *this = {};
    lowFactor_ = OnePoleFactor(kLowSplitHz, sampleRate);
    middleFactor_ = OnePoleFactor(kHighSplitHz, sampleRate);
    for (Band& band : bands_) {
        band.rms.samples24 = samples24;
        band.rms.SetWindow(rmsWindow);
    }
}

void CSimpleStereoDetector::Band::Judge() {
    constexpr int32_t kLowestSum = 500;
    constexpr int kStereoFrom = 70, kStereoUntil = 30, kMonoCalls = 70;
    const int32_t sum = rms.GetSecondLevel();
    const double width = sum <= kLowestSum ? 0 : static_cast<double>(rms.GetFirstLevel()) / sum;

    if (width > 0.3)
        score = 100;
    else if (width > 0.2)
        ++score;
    else if (width < 0.04)
        score -= 2;
    else if (width < 0.07)
        --score;
    score = std::clamp(score, 0, 100);
    stereo = stereo ? score >= kStereoUntil : score > kStereoFrom;

    if (width > 0.03)
        monoCalls = 0;
    else if (width < 0.01)
        monoCalls = std::min(monoCalls + 1, kMonoCalls + 1);
    mono = monoCalls > kMonoCalls;
}

void CSimpleStereoDetector::Split(Splitter& splitter, float sample, int32_t& middle, int32_t& high) const {
    splitter.low += lowFactor_ * (sample - splitter.low);
    splitter.middle += middleFactor_ * (sample - splitter.middle);
    middle = static_cast<int32_t>(splitter.middle - splitter.low);
    high = static_cast<int32_t>(sample - splitter.middle);
}

void CSimpleStereoDetector::Process(const int32_t* left, const int32_t* right, int count) {
    std::array<std::array<int32_t, kMeasuredFrames>, 2> differences, sums;
    for (int done = 0; done < count; done += kMeasuredFrames) {
        const int length = std::min(kMeasuredFrames, count - done);
        for (int i = 0; i < length; ++i) {
            const auto l = static_cast<float>(left[done + i]), r = static_cast<float>(right[done + i]);
            const auto at = static_cast<size_t>(i);
            Split(difference_, l - r, differences[0][at], differences[1][at]);
            Split(sum_, l + r, sums[0][at], sums[1][at]);
        }
        for (size_t b = 0; b < bands_.size(); ++b)
            bands_[b].rms.ProcessStereo(differences[b].data(), sums[b].data(), length);
    }
    for (Band& band : bands_) band.Judge();
    stereo_ = bands_[0].stereo || bands_[1].stereo;
    mono_ = bands_[0].mono && bands_[1].mono;
}
