#include "nfcommonlib/net/TcpThrottle.h"

#include <algorithm>
#include <atomic>

#include "platform/threads/Event.h"

namespace {

constexpr int kNoLimit = 0x7FFFFFFF;

struct {
    std::atomic<platform::CEvent*> event{nullptr};
    std::atomic<int> minLength{kNoLimit};
    std::atomic<int> pieceBytes{0};
    std::atomic<uint32_t> waitMs{1};
    std::atomic<bool> enabled{false};
} settings;

}  // namespace

void SetTcpThrottle(platform::CEvent* event, int minLength, int pieceBytes, uint32_t waitMs, bool enabled) {
    settings.enabled = false;
    settings.event = event;
    settings.minLength = minLength;
    settings.pieceBytes = pieceBytes;
    settings.waitMs = waitMs;
    settings.enabled = enabled;
}

void EnableTcpThrottle(bool enabled) {
    settings.enabled = enabled;
}

bool IsTcpThrottleEnabled() {
    return settings.enabled;
}

bool HasTcpThrottleEvent() {
    return settings.event != nullptr;
}

int GetTcpThrottleChunk() {
    const int pieceBytes = settings.pieceBytes;
    return IsTcpThrottleEnabled() && HasTcpThrottleEvent() && pieceBytes > 0 ? pieceBytes : kNoLimit;
}

void WaitTcpThrottle() {
    if (platform::CEvent* const event = settings.event) event->Wait(settings.waitMs);
}

void TcpThrottleCursor::Init(std::span<const uint8_t> data) {
    remaining_ = data;
    piece_ = {};
    throttled_ = GetTcpThrottleChunk() != kNoLimit && data.size() >= static_cast<size_t>(settings.minLength);
}

bool TcpThrottleCursor::Next() {
    piece_ = remaining_;
    if (throttled_ && !remaining_.empty()) {
        piece_ = remaining_.first(std::min(remaining_.size(), static_cast<size_t>(GetTcpThrottleChunk())));
        WaitTcpThrottle();
    }
    return !piece_.empty();
}

void TcpThrottleCursor::Advance(int sentBytes) {
    remaining_ = remaining_.subspan(static_cast<size_t>(sentBytes));
}
