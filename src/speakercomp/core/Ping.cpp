#include "speakercomp/core/Ping.h"

#include <cmath>
#include <numbers>

#include "glisseo/math/SampleConversion.h"
#include "nfcommonlib/data/numbers/Decibels.h"

namespace speakercomp {
namespace {

constexpr double kPingHz = 400;
constexpr double kTurn = 2 * std::numbers::pi;
constexpr float kEndAmplitude = 1e-5F;

}  // namespace

void CPing::Start(float levelDb) {
    wanted_ = DbToGain(levelDb);
}

void CPing::AddTo(int32_t* const* channels, int channelCount, int count, int sampleRate, int32_t fullScale) {
    if (wanted_ > 0) {
        isSounding_ = true;
        amplitude_ = wanted_.exchange(0);
        phase_ = 0;
    }
    if (!isSounding_) return;
    for (int i = 0; i < count; ++i) {
        amplitude_ = amplitude_ * 0.9999F - 1e-7F;
        if (amplitude_ < kEndAmplitude) {
            isSounding_ = false;
            return;
        }
        phase_ += kTurn * kPingHz / sampleRate;
        if (phase_ > kTurn) phase_ -= kTurn;
        const auto sample = static_cast<int64_t>(std::sin(phase_) * amplitude_ * fullScale);
        for (int c = 0; c < channelCount; ++c) channels[c][i] = ClampToInt32(channels[c][i] + sample);
    }
}

}  // namespace speakercomp
