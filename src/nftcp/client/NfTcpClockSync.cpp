#include "nftcp/client/NfTcpClockSync.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr uint32_t kIntervalMs = 10000;
constexpr int kLeastJumpMs = 1000;  // would take 100 s to creep

}  // namespace

void CNfTcpClockSync::Reset() {
    const CGrabSimpleCritSec guard(&lock_, "Reset");
    lastEvent_.reset();
    isOutstanding_ = false;
    offset_.reset();
    roundTrips_.Reset();
}

bool CNfTcpClockSync::BeginRequest(platform::TickMs now, bool isUrgent) {
    const CGrabSimpleCritSec guard(&lock_, "BeginRequest");
    const bool isDue = isUrgent || !lastEvent_ || static_cast<int32_t>(now - *lastEvent_) >= int32_t{kIntervalMs};
    if (isOutstanding_ || !isDue) return false;
    lastEvent_ = now;
    isOutstanding_ = true;
    return true;
}

bool CNfTcpClockSync::OnAnswer(platform::TickMs now, uint32_t engineTime) {
    const CGrabSimpleCritSec guard(&lock_, "OnAnswer");
    if (!isOutstanding_) return false;
    const auto roundTripMs = static_cast<int>(now - *lastEvent_);
    const int averageMs = roundTrips_.Add(roundTripMs);
    // This runs a round trip behind the engine, so the data of the moment that is shown has always arrived.
    targetOffset_ = now + static_cast<uint32_t>(averageMs / 2) - engineTime;
    // When no delay on the way explains the difference, one of the two machines was suspended for a while.
    const int64_t slowestWayMs = 2 * int64_t{std::max(roundTripMs, averageMs)} + kLeastJumpMs;
    const auto errorMs = static_cast<int32_t>(now - engineTime - offset_.value_or(0));
    if (!offset_ || std::abs(int64_t{errorMs}) > slowestWayMs) offset_ = targetOffset_;
    lastEvent_ = now;
    isOutstanding_ = false;
    return true;
}

void CNfTcpClockSync::OnOrigin(platform::TickMs origin) {
    const CGrabSimpleCritSec guard(&lock_, "OnOrigin");
    offset_ = targetOffset_ = origin;
    isOutstanding_ = false;
}

void CNfTcpClockSync::Step() {
    const CGrabSimpleCritSec guard(&lock_, "Step");
    if (!offset_ || *offset_ == targetOffset_) return;
    static_cast<int32_t>(targetOffset_ - *offset_) > 0 ? ++*offset_ : --*offset_;
}

std::optional<uint32_t> CNfTcpClockSync::GetOffset() {
    const CGrabSimpleCritSec guard(&lock_, "GetOffset");
    return offset_;
}
