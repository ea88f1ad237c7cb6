#include "aoip/send/PacketPacer.h"

#include <algorithm>
#include <cstdlib>
#include <mutex>

#include "aoip/wire/StreamKinds.h"

namespace aoip {

namespace {

// The senders of the process start one after another, so that their packets do not all leave in the same tick.
bool PassReleaseGate() {
    constexpr uint32_t kSpacingMs = 400;
    static std::mutex mutex;
    static std::optional<TickMs> lastRelease;
    const std::lock_guard lock(mutex);
    const TickMs now = platform::TickCount();
    if (lastRelease && now - *lastRelease < kSpacingMs) return false;
    lastRelease = now;
    return true;
}

}  // namespace

// A stream that runs is never held again, though the clock may lose its lock.
bool CPacketPacer::MayStart(bool hold) {
    if (start_ == Start::Released) return true;
    start_ = hold || (start_ == Start::Held && !PassReleaseGate()) ? Start::Held : Start::Released;
    return start_ == Start::Released;
}

std::optional<uint32_t> CPacketPacer::TakeDue(const SxClockTick& tick, int packetSamples) {
    const int packetTime = packetSamples / setup_.rateFactor;
    if (!MayStart(tick.hold) || packetTime <= 0) return std::nullopt;
    const int64_t elapsed = static_cast<int32_t>(tick.sampleTime - lastPacketTime_.value_or(0));
    if (!lastPacketTime_ || std::abs(elapsed) >= setup_.maxClockJump) {
        lastPacketTime_ = tick.sampleTime;
        return std::nullopt;
    }
    if (setup_.rateRatio != 1.0f) return TakeDueAtOwnRate(tick, packetSamples);
    if (elapsed < packetTime) return std::nullopt;
    *lastPacketTime_ += packetTime;
    const int lead = packetTime * 40 / 64;  // the network's receivers expect a stamp a little ahead of the clock
    return (*lastPacketTime_ - tick.offset) * setup_.rateFactor + lead;
}

int CPacketPacer::GetSamplesToNext(const SxClockTick& tick, int packetSamples) const {
    constexpr int kHeldSamples = 10 * kMediaSamplesPerMs;
    if (!lastPacketTime_ || packetSamples <= 0) return kHeldSamples;
    const int elapsed = static_cast<int32_t>(tick.sampleTime - *lastPacketTime_) + static_cast<int>(owedSamples_);
    return std::max(packetSamples / setup_.rateFactor - elapsed, 1);
}

// --- Idle: no program switches these on ---

std::optional<uint32_t> CPacketPacer::TakeDueAtOwnRate(const SxClockTick& tick, int packetSamples) {
    const int packetTime = packetSamples / setup_.rateFactor;
    const auto elapsed = static_cast<int32_t>(tick.sampleTime - *lastPacketTime_);
    if (elapsed > 0) {
        lastPacketTime_ = tick.sampleTime;
        owedSamples_ += static_cast<double>(elapsed) * setup_.rateRatio;
    }
    if (owedSamples_ < packetTime) return std::nullopt;
    owedSamples_ -= packetTime;
    return sentSamples_ += packetSamples;
}

}  // namespace aoip
