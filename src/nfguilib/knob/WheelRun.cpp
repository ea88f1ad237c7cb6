#include "nfguilib/knob/WheelRun.h"

#include <algorithm>

namespace nfgui {
namespace {

constexpr uint32_t kLongestPauseMs = 150;
constexpr int kDetentsPerSpeedUp = 10;
constexpr int kTopSpeed = 512;  // a step for every detent, in the slow mode for every second one

}  // namespace

bool CWheelRun::AddDetent(int direction, bool isSlowMode, platform::TickMs now) {
    const bool goesOn = lastDetent_ && now - *lastDetent_ <= kLongestPauseMs && direction == direction_;
    if (!goesOn) *this = {};
    lastDetent_ = now;
    direction_ = direction;
    if (!goesOn) return false;

    if (++count_ % kDetentsPerSpeedUp == 0) speed_ = std::min(speed_ * 270 / 256, kTopSpeed);
    const int sumPerStep = isSlowMode ? 2 * kTopSpeed : kTopSpeed;
    sum_ += speed_;
    if (sum_ <= sumPerStep) return false;
    sum_ -= sumPerStep;
    return true;
}

}  // namespace nfgui
