#include "glisseo/dynamics/Agc.h"

#include <algorithm>
#include <array>

#include "glisseo/dynamics/GainCurve.h"
#include "glisseo/math/FixedPower.h"

namespace {

constexpr int32_t kHighestGain = 0x1FFFFFF;  // what the fixed-point power takes
constexpr int32_t kLowestGain = 2048;
constexpr int kChunk = 256;  // samples

}  // namespace

void AgcSettings::SetReleaseShape(int percent) {
    const int32_t base = 2560 * (100 - std::clamp(percent, 0, 100)) + 1;
    if (base == releaseBase_) return;
    releaseBase_ = base;
    for (int i = 0; i < kReleaseTableLength; ++i)
        releaseTable[static_cast<size_t>(i)] = 1966080000 / (base + 6000 * i) + 5000;
}

double AgcSettings::SetRatio(double ratio) {
    ratioExponent = RatioExponent(ratio);
    return ratio < 0 ? 0 : 1 / ratio;
}

double AgcSettings::SetBelowRatio(double ratio) {
    belowUnityExponent = RatioExponent(ratio);
    return ratio < 0 ? 0 : 1 / ratio;
}

// What is the same for all samples of a call.
struct CAgc::Speed {
    int64_t attack;
    int32_t release;
    int32_t interval;  // samples from one release step to the next
    int32_t maximumGain;
    int32_t minimumGain;
    int32_t threshold;
};

CAgc::Speed CAgc::GetSpeed() const {
    Speed speed{speechMode_ ? speechAttack : attack,
                speechMode_ ? speechRelease : release,
                64,
                std::min(maximumGain, kHighestGain),
                std::max(gainFloor, kLowestGain),
                speechMode_ ? speechThreshold : threshold};
    if (fastMode) {
        speed.attack *= 10;
        speed.release *= 10;
    } else if (gateMode == kGateSlow) {
        speed.release /= 3;
    } else if (gateMode == kGateFrozen) {
        speed.release = 0;
        speed.interval = 512;
        return speed;
    }
    // Steps come more or less often, so that their size keeps 6 to 10 significant bits.
    static constexpr struct {
        int32_t above, shift, interval;
    } kFaster[] = {{8192, 5, 2}, {4096, 4, 4}, {2048, 3, 8}, {1024, 2, 16}, {512, 1, 32}};
    static constexpr struct { int32_t upTo, factor, interval; } kSlower[] = {{15, 8, 512}, {31, 4, 256}, {63, 2, 128}};
    for (const auto& rule : kSlower) {
        if (speed.release > rule.upTo) continue;
        speed.release *= rule.factor;
        speed.interval = rule.interval;
        return speed;
    }
    for (const auto& rule : kFaster) {
        if (speed.release <= rule.above) continue;
        speed.release >>= rule.shift;
        speed.interval = rule.interval;
        return speed;
    }
    return speed;
}

// One release step. The products wrap at 32 bits where the shape is extreme, which keeps steps small there.
void CAgc::Release(const Speed& speed) {
    releaseCountdown_ = speed.interval;
    if (gainState < speed.maximumGain && gainState < releaseCeiling) {
        const auto entry = static_cast<uint32_t>(
            releaseTable[static_cast<size_t>(std::min(gainState >> 15, kReleaseTableLength - 1))]);
        const int32_t rate = static_cast<int32_t>(entry * static_cast<uint32_t>(speed.release)) >> 14;
        auto step = static_cast<int32_t>(static_cast<uint32_t>(rate >> 2) * static_cast<uint32_t>(gainState) >> 18);
        if (step == 0) {
            step = 1;
            releaseCountdown_ = 2 * speed.interval;
        }
        gainState = std::min(gainState + step, speed.maximumGain);
    } else if (gainState > speed.maximumGain) {
        gainState += (speed.maximumGain - gainState) >> 8;
    }
}

bool CAgc::IsOver(const int32_t* const* sideChain, int channels, int index, int32_t limit) const {
    for (int k = 0; k < channels; ++k) {
        const int64_t value = int64_t{sideChain[k][index]} * gainState >> (17 + detectorShifts[static_cast<size_t>(k)]);
        if (value > limit || -value > limit) return true;
    }
    return false;
}

int32_t CAgc::NextOutputGain() {
    const int32_t exponent = belowUnityRatio && gainState < kUnityGain ? belowUnityExponent : ratioExponent;
    lastGain_ = FixedPower(gainState, exponent);
    smoothed1_ += (lastGain_ - smoothed1_) >> 4;
    smoothed2_ += (smoothed1_ - smoothed2_) >> 4;
    return smoothed2_;
}

void CAgc::Process(const int32_t* const* inputs, int32_t* const* outputs, int32_t* const* sideChain, int channels,
                   int count, int sideChainChannels, bool scaleSideChain) {
    const int detected = std::min(sideChainChannels > 0 ? sideChainChannels : channels, kMaxChannels);
    const Speed speed = GetSpeed();
    if (gainState == 0) gainState = speed.maximumGain;
    gainState = std::clamp(gainState, kLowestGain, kHighestGain);

    std::array<int32_t, kChunk> gains;
    for (int done = 0; done < count; done += kChunk) {
        const int length = std::min(kChunk, count - done);
        for (int i = 0; i < length; ++i) {
            if (--releaseCountdown_ < 0) Release(speed);
            if (IsOver(sideChain, detected, done + i, speed.threshold)) {
                const int64_t fall = gainState <= 0x400000 ? (gainState >> 6) * speed.attack >> 14
                                                           : (gainState >> 12) * speed.attack >> 8;
                gainState = static_cast<int32_t>(std::max<int64_t>(gainState - fall - 1, 0));
            }
            gainState = std::max(gainState, speed.minimumGain);
            gains[static_cast<size_t>(i)] = NextOutputGain();
        }
        if (outputs)
            for (int c = 0; c < channels; ++c)
                ApplyGainCurve(inputs[c] + done, gains.data(), outputs[c] + done, length);
        if (scaleSideChain)
            for (int k = 0; k < detected; ++k)
                ApplyGainCurve(sideChain[k] + done, gains.data(), sideChain[k] + done, length);
    }
    inverseGain_ = TruncateToInt32(0x1p34 / std::max(lastGain_, 1));
    maximumOutputGain_ =
        ratioExponent == kUnityExponent ? speed.maximumGain : FixedPower(speed.maximumGain, ratioExponent);
}
