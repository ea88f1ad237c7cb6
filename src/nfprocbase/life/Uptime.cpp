#include "nfprocbase/life/Uptime.h"

#include <iterator>
#include <limits>

namespace {

constexpr uint32_t kSecond = 1000, kMinute = 60 * kSecond, kHour = 60 * kMinute, kDay = 24 * kHour;
constexpr uint32_t kMilestonesMs[] = {3 * kSecond, 10 * kSecond, kMinute, 10 * kMinute, kHour, kDay, 7 * kDay};
constexpr uint32_t kLongMs = (1U << 30) - 1;
constexpr uint32_t kMonthMs = 30 * kDay;  // ticks last for 49

}  // namespace

void CNfUptime::Start(uint32_t nowTick) {
    base_ = nowTick;
    isLong_ = false;
    milestone_ = 0;
    isStarted_ = true;
}

uint32_t CNfUptime::Elapsed(uint32_t nowTick) {
    const uint32_t elapsed = nowTick - base_;
    if (elapsed > kLongMs) isLong_ = true;
    return isLong_ ? std::numeric_limits<uint32_t>::max() : elapsed;
}

bool CNfUptime::IsAtLeast(uint32_t nowTick, uint32_t ms, uint32_t& remainingMs) {
    remainingMs = 0;
    if (!isStarted_) return false;
    const uint32_t elapsed = Elapsed(nowTick);
    if (elapsed >= ms) return true;
    remainingMs = ms - elapsed;
    return false;
}

int CNfUptime::CheckMilestone(uint32_t nowTick) {
    if (!isStarted_) return 0;
    const uint32_t elapsed = Elapsed(nowTick);  // also sees in time that it has become long
    if (milestone_ < std::ssize(kMilestonesMs)) {
        if (elapsed < kMilestonesMs[milestone_]) return 0;
    } else if (nowTick - monthBase_ <= kMonthMs) {
        return 0;
    }
    if (milestone_ + 1 >= std::ssize(kMilestonesMs)) monthBase_ = nowTick;
    return ++milestone_;
}
