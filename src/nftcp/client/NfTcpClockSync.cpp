#include "nftcp/client/NfTcpClockSync.h"

namespace {

constexpr uint32_t kIntervalMs = 10000;

}  // namespace

void CNfTcpClockSync::Reset() {
    const CGrabSimpleCritSec guard(&lock_, "Reset");
    lastEvent_.reset();
    isOutstanding_ = false;
    offset_.reset();
    roundTrips_.Reset();
}

bool CNfTcpClockSync::BeginRequest(platform::TickMs now) {
    const CGrabSimpleCritSec guard(&lock_, "BeginRequest");
    if (isOutstanding_ || (lastEvent_ && static_cast<int32_t>(now - *lastEvent_) < int32_t{kIntervalMs})) return false;
    lastEvent_ = now;
    isOutstanding_ = true;
    return true;
}

bool CNfTcpClockSync::OnAnswer(platform::TickMs now, uint32_t engineTime) {
    const CGrabSimpleCritSec guard(&lock_, "OnAnswer");
    if (!isOutstanding_) return false;
    const int roundTripMs = roundTrips_.Add(static_cast<int>(now - *lastEvent_));
    // This runs a round trip behind the engine, so the data of the moment that is shown has always arrived.
    targetOffset_ = now + static_cast<uint32_t>(roundTripMs / 2) - engineTime;
    if (!offset_) offset_ = targetOffset_;
    lastEvent_ = now;
    isOutstanding_ = false;
    return true;
}

void CNfTcpClockSync::OnOrigin(platform::TickMs origin) {
    const CGrabSimpleCritSec guard(&lock_, "OnOrigin");
    offset_ = targetOffset_ = origin;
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
