#include "glisseo/core/stages/DryCover.h"

#include <algorithm>
#include <cmath>

#include "glisseo/detectors/GetPeak.h"

namespace {

constexpr int kFadeSamples = 512;
constexpr float kLevelSamples = 4096;  // time constant with which a level falls
constexpr double kMostGain = 8;        // either way

void Follow(float& level, const int32_t* const* rows, int channels, int count) {
    CGetPeak peak;
    for (int c = 0; c < channels; ++c) peak.Measure(rows[c], count);
    level = std::max(level * std::exp(-static_cast<float>(count) / kLevelSamples), static_cast<float>(peak.holds[0]));
}

}  // namespace

CDryCover::CDryCover(int channels, int maximumBlock) : cover_(channels, maximumBlock) {
    Reset();
}

void CDryCover::Raise() {
    wanted_ = true;
}

void CDryCover::LowerAfter(int samples) {
    wanted_ = false;
    holdLeft_ = std::max(holdLeft_, samples);
}

void CDryCover::Reset() {
    fader_ = {};
    fader_.SetStep(CSeamlessMixer::kUnity / kFadeSamples);
    wanted_ = false;
    holdLeft_ = 0;
}

void CDryCover::Process(int32_t* const* out, const int32_t* const* dry, int channels, int count, int32_t ceiling) {
    const bool up = wanted_ || holdLeft_ > 0;
    holdLeft_ = std::max(holdLeft_ - count, 0);
    if (!up && fader_.GetGain() == 0) {
        Follow(outputLevel_, out, channels, count);
        Follow(dryLevel_, dry, channels, count);
        return;
    }
    const double gain = std::clamp((outputLevel_ + 1.0) / (dryLevel_ + 1.0), 1 / kMostGain, kMostGain);
    for (int c = 0; c < channels; ++c)
        for (int i = 0; i < count; ++i)
            cover_[c][i] = static_cast<int32_t>(std::clamp<double>(dry[c][i] * gain, -ceiling, ceiling));
    fader_.SetTarget(up ? CSeamlessMixer::kUnity : 0);
    fader_.Process(out, cover_.Get(), count, channels);
}
