#include "aoip/clock/PtpDelayRequests.h"

#include <algorithm>

namespace aoip {

void CSxClockPTP_DelayReq::Prepare(const PtpMessage& time, uint32_t interfaceIp, int interfaceIndex, TickMs now) {
    message_.domain = time.domain;
    message_.clockIdentity = uint64_t{interfaceIp} << 32;
    message_.portNumber = static_cast<uint16_t>(interfaceIndex);
    message_.seconds = time.seconds;
    message_.nanoseconds = time.nanoseconds;
    lastSync_.Set(now);
}

void CSxClockPTP_DelayReq::SetLogInterval(int requested) {
    constexpr int kUnspecified = 127, kWhenUnspecified = 3, kSlowest = 7;
    message_.logInterval = static_cast<int8_t>(
        requested == kUnspecified ? kWhenUnspecified : std::clamp(requested, kFastestLogInterval, kSlowest));
}

void CSxClockPTP_DelayReq::Reset() {
    lastSync_.Clear();
    next_.reset();
    SetLogInterval(0);
}

std::optional<std::array<uint8_t, 44>> CSxClockPTP_DelayReq::TakeDue(TickMs now) {
    constexpr int kLongestCatchUpMs = 2000;
    if (!lastSync_.IsYoungerThan(now, kMasterGoneMs)) return std::nullopt;
    if (!next_) {
        next_ = now;
        return std::nullopt;
    }
    const auto intervalMs = static_cast<int>(PtpIntervalMs(message_.logInterval));
    const int lateMs = static_cast<int32_t>(now - *next_) - jitterMs_;
    if (lateMs < 0) return std::nullopt;
    if (lateMs > std::max(kLongestCatchUpMs, 2 * intervalMs)) next_ = now;
    *next_ += intervalMs;
    jitterMs_ = static_cast<int>(random_() % (intervalMs / 2)) - intervalMs / 4;
    const auto request = WriteDelayRequest(message_);
    ++message_.sequence;
    return request;
}

std::optional<uint32_t> CSxClockPTP_DelayReq::GetMsToNext(TickMs now) const {
    if (!next_ || !lastSync_.IsYoungerThan(now, kMasterGoneMs)) return std::nullopt;
    return std::max(static_cast<int32_t>(*next_ - now) + jitterMs_, 0);
}

}  // namespace aoip
