#include "nfcommonlib/timers/DraggedTimestamp.h"

#include <algorithm>

#include "platform/threads/Clock.h"

uint32_t GetTickCountNonZero() {
    return std::max(platform::TickCount(), 1u);
}

void CDraggedTimestamp::Set(uint32_t now) {
    stamp_ = std::max(now, 1u);
}

int32_t CDraggedTimestamp::GetAge(uint32_t now) const {
    // Another thread may set the stamp after the caller took his tick, but not by so much: from 24.8 days on the
    // difference is negative.
    constexpr int32_t kLatestStampMs = 60'000;
    uint32_t stamp = stamp_;
    if (stamp == 0) return maxAge;
    const auto age = static_cast<int32_t>(now - static_cast<uint32_t>(offset) - stamp);
    const bool hasOverflown = age < -kLatestStampMs;
    if (age <= maxAge && !hasOverflown) return age;
    // Whoever set a new stamp in the meantime wins.
    const uint32_t dragged = now - static_cast<uint32_t>(maxAge / 2);
    stamp_.compare_exchange_strong(stamp, std::max(dragged, 1u));
    return hasOverflown ? maxAge : age;
}

// --- Idle: no program switches these on ---

void CTickElapsed64::Reset() {
    start_ = platform::TickCount();
    last_ = 0;
    carry_ = 0;
}

uint64_t CTickElapsed64::GetElapsedMs() {
    const uint32_t elapsed = platform::TickCount() - start_;
    if (elapsed < last_) carry_ += uint64_t{1} << 32;
    last_ = elapsed;
    return carry_ + elapsed;
}
