#include "nfguilib/controls/scrolling/SwipeScroll.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "desktop/Desktop.h"
#include "nfguilib/messages/GuiSession.h"

namespace nfgui {
namespace {

constexpr uint32_t kStepMs = 10;
constexpr uint32_t kLongestTapMs = 250;

// A flick is too short for the average of steps; its speed comes from the whole way. Its units a second are taken for
// pixels a step, so that it crosses a long list: with rows of 20 pixels it glides on at several times the finger's
// speed.
constexpr uint32_t kShortestFlickMs = 2;
constexpr uint32_t kLongestFlickMs = 149;
constexpr double kFastestFlick = 200;

constexpr double kGlideShare = 0.7;
constexpr double kDampingPerStep = 0.97;
constexpr double kFrictionPerStep = 0.05;
constexpr double kStandstill = 2;

}  // namespace

bool CSwipeScroll::Begin(int coordinate, int unitPixels) {
    Stop();
    if (!view_ || !view_->CanSwipe()) return false;
    unitPixels_ = std::max(unitPixels, 1);
    startCoordinate_ = lastCoordinate_ = coordinate;
    position_ = startPosition_ = view_->GetSwipePos();
    pressTick_ = stepTick_ = platform::TickCount();
    timer_ = Desktop().StartTimer(kStepMs, [this] { Step(); });
    return true;
}

bool CSwipeScroll::Move(int coordinate) {
    if (!IsActive()) return false;
    if (!view_->IsSwipeHeld()) return true;
    const Watched self(this);
    MoveTo(coordinate);
    if (self) Step();
    return true;
}

void CSwipeScroll::MoveTo(int coordinate) {
    pendingPixels_ += coordinate - std::exchange(lastCoordinate_, coordinate);
    if (view_) view_->SetSwipePos(startPosition_ + (startCoordinate_ - coordinate) / unitPixels_);
}

bool CSwipeScroll::IsSwipe(int coordinate) {
    if (!IsActive()) return false;
    position_ = view_->GetSwipePos();
    const uint32_t heldMs = platform::TickCount() - pressTick_;
    if (heldMs >= kShortestFlickMs && heldMs <= kLongestFlickMs) {
        velocity_ = std::clamp((startPosition_ - position_) * 1000 / heldMs, -kFastestFlick, kFastestFlick);
    }
    return 2 * std::abs(startCoordinate_ - coordinate) > unitPixels_ || heldMs > kLongestTapMs;
}

void CSwipeScroll::Step() {
    const platform::TickMs now = platform::TickCount();
    if (!IsActive() || now - stepTick_ < kStepMs) return;
    stepTick_ = now;
    if (view_->IsSwipeHeld()) {
        std::shift_left(recentPixels_.begin(), recentPixels_.end(), 1);
        recentPixels_.back() = std::exchange(pendingPixels_, 0);
        velocity_ = std::reduce(recentPixels_.begin(), recentPixels_.end(), 0.0) / recentPixels_.size();
        position_ = view_->GetSwipePos();
    } else if (std::abs(velocity_) > kStandstill) {
        position_ -= velocity_ / unitPixels_ * kGlideShare;
        velocity_ = velocity_ * kDampingPerStep - std::copysign(kFrictionPerStep, velocity_);
        view_->SetSwipePos(static_cast<int>(position_));
    } else {
        Stop();
    }
}

void CSwipeScroll::Stop() {
    StopTimer();
    recentPixels_ = {};
    velocity_ = pendingPixels_ = 0;
}

void CSwipeScroll::StopTimer() {
    if (IsActive()) Desktop().StopTimer(std::exchange(timer_, 0));
}

}  // namespace nfgui
