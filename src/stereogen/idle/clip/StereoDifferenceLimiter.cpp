#include "stereogen/idle/clip/StereoDifferenceLimiter.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/windows/WindowMasks.h"

namespace {

constexpr int kFactor = 4;
constexpr float kFullScale = 32768.0f / kFactor;
constexpr int kLimitingRounds = 6;  // one more only measures
constexpr float kTolerance = 0.985f;

// Both in full scales of one channel, so the sum reaches 2.
float allowed_difference(float sum) {
    constexpr float kKnee = 0.35f;
    const float root = sum >= kKnee ? std::sqrt(sum) : 0.591608f + 0.70710677f * (sum - kKnee);
    return 0.85f * (2 - 1.277f * root);
}

void scale_difference(float& left, float& right, float gain) {
    const float sum = left + right, difference = (left - right) * gain;
    left = (sum + difference) / 2;
    right = (sum - difference) / 2;
}

}  // namespace

// A last factor takes off what the rounds have left.
void StereoDifferenceLimiter::process(const Setup& setup, const ChannelPair& channels) {
    const BlockFormat& format = setup.format;
    for (int c = 0; c < 2; ++c) std::copy_n(channels[c], format.size(), &work_[c][0]);
    float excess = 0;
    for (int round = 0; round <= kLimitingRounds; ++round) {
        for (float* channel : work_) fft_upsample(channel, format.order, kFactor);
        excess = kTolerance * limit_round(setup, round);
        if (round == 0 && excess <= 1) return;
        for (int c = 0; c < 2; ++c) {
            fft_downsample(work_[c], format.order, kFactor, false);
            cleaners_[c].spectral_limit_long(format, work_[c], channels[c],
                                             {.frame_order = setup.frame_order, .analyse = round == 0});
        }
    }
    for (int i = 0; i < format.size(); ++i) {
        channels[0][i] = work_[0][i];
        channels[1][i] = work_[1][i];
        scale_difference(channels[0][i], channels[1][i], 1 / std::max(1.0f, excess));
    }
}

// Returns the largest ratio of the difference to what is allowed. Later rounds cut deeper.
float StereoDifferenceLimiter::limit_round(const Setup& setup, int round) {
    const auto depth = static_cast<float>(std::max(1, round - 1));
    float largest = 0;
    for (int i = 0; i < kFactor * setup.format.size(); ++i) {
        float &left = work_[0][i], &right = work_[1][i];
        const float scale = setup.windows.inv_window[i / kFactor] / kFullScale;
        const float sum = std::min(2.0f, std::abs(left + right) * scale) * setup.gain / 1.01f;
        const float excess = std::abs(left - right) * scale * setup.gain / 1.02f / allowed_difference(sum);
        largest = std::max(largest, excess);
        if (round == kLimitingRounds) continue;
        if (excess > 1) scale_difference(left, right, std::pow(excess, -depth));
        const float limit = kFullScale * setup.windows.window[i / kFactor];
        left = std::clamp(left, -limit, limit);
        right = std::clamp(right, -limit, limit);
    }
    return largest;
}
