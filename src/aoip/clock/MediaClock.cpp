#include "aoip/clock/MediaClock.h"

#include <algorithm>
#include <cstdlib>

#include "aoip/clock/PtpMessage.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

namespace {

constexpr int kFractionBits = 16;
constexpr double kFaster = 1.0004166666666667, kSlower = 0.9995835068721366;

// True while it has not run out. A value that the other thread sets meanwhile wins.
bool CountDown(std::atomic<int>& ticks) {
    int left = ticks;
    if (left > 0 && ticks.compare_exchange_strong(left, left - 1)) --left;
    return left > 0;
}

}  // namespace

CMediaClock::CMediaClock() {
    constexpr int kAveragedPackets = 30, kSkippedPackets = 10;
    error_.SetLength(kAveragedPackets, kSkippedPackets);
    ForgetError();
    Configure({});
}

void CMediaClock::Configure(const Settings& settings) {
    settings_ = settings;
    step_ = nominalStep_ = (kMediaSamplesPerMs << kFractionBits) * settings.tickMs;
}

void CMediaClock::Tick() {
    CountDown(syncTicks_);
    accumulator_ += CountDown(steerTicks_) ? step_.load() : nominalStep_;
    sampleTime_ = static_cast<uint32_t>(accumulator_ >> kFractionBits);
}

void CMediaClock::Restart(TickMs now) {
    begun_.Set(now);
    TrustNextTime();
    ForgetError();
}

void CMediaClock::ForgetError() {
    constexpr int kUnknownError = 1000;
    error_.Reset();
    error_.Fill(kUnknownError);
}

void CMediaClock::Steer(const SxMasterTime& time, TickMs now) {
    if (!HasCurrentPackets()) ForgetError();
    ExpectNextPacket(time.logInterval);

    const auto error = static_cast<int32_t>(offset_ - sampleTime_ + time.timestamp);
    const int distance = std::abs(std::max(error, -INT32_MAX));
    error_.Add(distance);
    if (distance >= settings_.resyncThreshold && ++farPackets_ > kFarPacketsBeforeResync)
        Resync(time.timestamp, distance, now);
    if (distance < settings_.resyncThreshold / 2) farPackets_ = 0;

    const int halfTick = settings_.tickMs * kMediaSamplesPerMs / 2;
    const auto deadBand = static_cast<int>(static_cast<float>(halfTick) * settings_.deadBandFactor * deadBandScale_);
    const bool isBehind = error > deadBand, isAhead = error < -deadBand;
    (isBehind ? spedUp_ : isAhead ? slowedDown_ : inBand_).Set(now);
    step_ = static_cast<uint32_t>(nominalStep_ * (isBehind ? kFaster : isAhead ? kSlower : 1.0));
}

// A master that speaks less often than every two seconds is too slow to steer by.
void CMediaClock::ExpectNextPacket(std::optional<int> logInterval) {
    if (logInterval && (*logInterval < -15 || *logInterval > 1)) return;
    const int intervalMs = logInterval ? static_cast<int>(PtpIntervalMs(*logInterval)) : kStreamTimeoutMs;
    syncTicks_ = (logInterval ? std::max(kStreamTimeoutMs, 3 * intervalMs) : kStreamTimeoutMs) / settings_.tickMs;
    steerTicks_ = intervalMs / settings_.tickMs;
}

void CMediaClock::Resync(uint32_t masterTime, int distance, TickMs now) {
    const uint32_t offset = sampleTime_ - masterTime;
    offset_ = offset;
    DebugPrintf("CSxClock RESYNC diff=%u (thresh=%i). New Offset: %u (Result: %u)\n", distance,
                settings_.resyncThreshold, offset, -offset);
    farPackets_ = 0;
    ForgetError();
    begun_.Set(now);
    resynced_.Set(now);
}

// The longer it has run, the more it is forgiven.
bool CMediaClock::IsLocked(TickMs now) const {
    const int ageMs = begun_.GetAge(now);
    const int limitMs = ageMs <= 25000 ? 1 : ageMs <= 60000 ? 2 : 3;
    return ageMs >= 5000 && HasCurrentPackets() && GetAverageError() < limitMs * kMediaSamplesPerMs;
}

CMediaClock::RecentEvents CMediaClock::GetRecentEvents(TickMs now) const {
    constexpr int kShownMs = 1000, kResyncShownMs = 1500;
    return {slowedDown_.IsYoungerThan(now, kShownMs), spedUp_.IsYoungerThan(now, kShownMs),
            resynced_.IsYoungerThan(now, kResyncShownMs), inBand_.IsYoungerThan(now, kShownMs)};
}

}  // namespace aoip
