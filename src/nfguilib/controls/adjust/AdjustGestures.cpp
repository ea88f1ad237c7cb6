#include "nfguilib/controls/adjust/AdjustGestures.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace nfgui {
namespace {

using platform::TickMs;

constexpr int kSkippedMoves = 2;     // the first moves after a press or a turn say nothing about the speed
constexpr int kBriskIntervalMs = 5;  // what a move of more than a pixel counts as
constexpr int kFineSlowdown = 10;

struct StepFactor {
    int upToIntervalMs;
    int factor;
};
constexpr StepFactor kStepFactors[] = {{0, 1},   {10, 128}, {20, 64}, {30, 32}, {40, 16},
                                       {50, 12}, {75, 8},   {100, 4}, {125, 3}, {150, 2}};

constexpr TickMs kTapRunMs = 700;  // from press to press
constexpr TickMs kLongestTapMs = 300;
constexpr TickMs kShortestDoubleTapMs = 150;  // from the first press to the second release; less is a bouncing contact
constexpr TickMs kLongestDoubleTapMs = 500;

int StepFactorFor(int intervalMs) {
    for (const StepFactor& row : kStepFactors) {
        if (intervalMs <= row.upToIntervalMs) return row.factor;
    }
    return 1;
}

}  // namespace

CDragAccelerator::CDragAccelerator() {
    intervalMs_.SetLength(10, kSkippedMoves);
    speed_.SetLength(10, kSkippedMoves);
    sustainedSpeed_.SetLength(20, kSkippedMoves);
}

void CDragAccelerator::Reset() {
    intervalMs_.Reset();
    speed_.Reset();
    sustainedSpeed_.Reset();
    lastMoveTick_.reset();
}

float CDragAccelerator::AddMove(float pixels, float speed, bool fine, TickMs now) {
    if (std::abs(pixels) > 1) {
        intervalMs_.Add(kBriskIntervalMs);
    } else if (lastMoveTick_) {
        intervalMs_.Add(static_cast<int>(now - *lastMoveTick_));
    }
    lastMoveTick_ = now;

    const int hundredths = static_cast<int>(speed * pixels * 100);
    const float recent = static_cast<float>(speed_.Add(hundredths)) * 0.01f;
    if (std::exchange(isRightward_, recent >= 0) != (recent >= 0)) sustainedSpeed_.Reset();
    const float sustained = static_cast<float>(sustainedSpeed_.Add(hundredths)) * 0.01f;

    const float gain =
        std::max(std::log(std::abs(recent) + 0.5f), 0.25f) * std::clamp(std::abs(sustained) * 0.05f, 1.0f, 6.0f);
    return gain * static_cast<float>(StepFactorFor(intervalMs_.GetAverage() * (fine ? kFineSlowdown : 1)));
}

void CReleaseFilter::Begin(int length, int position) {
    ring_.assign(static_cast<size_t>(std::max(length, 0)), position);
    next_ = sampleCount_ = 0;
    Add(position);
}

void CReleaseFilter::Add(int position) {
    if (ring_.empty()) return;
    ring_[next_] = position;
    next_ = (next_ + 1) % ring_.size();
    ++sampleCount_;
}

bool CReleaseFilter::HasEnoughSamples() const {
    return !ring_.empty() && sampleCount_ * 4 >= ring_.size() * 3;
}

std::optional<int> CReleaseFilter::FindRestingPosition() const {
    if (ring_.empty()) return {};
    const auto fromOldest = [this](size_t index) { return ring_[(next_ + index) % ring_.size()]; };
    const size_t half = ring_.size() / 2;
    for (size_t i = 1; i < half; ++i) {
        if (fromOldest(i) != fromOldest(0)) return {};
    }
    return fromOldest(half);
}

void CDoubleTap::OnPress(int position, TickMs now) {
    previousPressTick_ = std::exchange(pressTick_, now);
    ++unpairedPresses_;
    if (!previousPressTick_ || now - *previousPressTick_ > kTapRunMs) {
        pressesInRun_ = 1;
        savedPosition_ = position;
    } else if (++pressesInRun_ > 2) {
        savedPosition_.reset();
    }
}

bool CDoubleTap::OnRelease(TickMs now) {
    if (unpairedPresses_ < 2) return false;
    const TickMs bothTapsMs = now - *previousPressTick_;
    if (bothTapsMs >= kLongestDoubleTapMs || now - *pressTick_ >= kLongestTapMs) return false;
    unpairedPresses_ = 0;
    return bothTapsMs >= kShortestDoubleTapMs;
}

std::optional<int> CDoubleTap::TakeSavedPosition() {
    return std::exchange(savedPosition_, std::nullopt);
}

}  // namespace nfgui
