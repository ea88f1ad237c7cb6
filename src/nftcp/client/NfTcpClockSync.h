#pragma once

#include <cstdint>
#include <optional>

#include "nfcommonlib/audio/rates/Averager.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/threads/Clock.h"

// Keeps the offset between this machine's tick count and the engine's object time. It is measured every ten seconds and
// then approached slowly, so that displays don't see the time jump; after a laptop's sleep they have to. Any thread.
class CNfTcpClockSync {
public:
    CNfTcpClockSync() { roundTrips_.SetLength(kRoundTripsAveraged, 0); }
    void Reset();

    // True when a request is to be sent now; it then counts as sent. `isUrgent`: however soon after the last one.
    [[nodiscard]] bool BeginRequest(platform::TickMs now, bool isUrgent = false);
    // False for an answer that nobody asked for.
    bool OnAnswer(platform::TickMs now, uint32_t engineTime);
    // For an engine on this machine, whose tick count is ours.
    void OnOrigin(platform::TickMs origin);
    void Step();  // a millisecond towards the last measurement

    std::optional<uint32_t> GetOffset();  // none before the first answer
    int GetRoundTripMs() const { return roundTrips_.GetAverage(); }

private:
    static constexpr int kRoundTripsAveraged = 10;

    CSimpleCritSec lock_{"CNfTcpClient::mutexClockSync"};
    std::optional<platform::TickMs> lastEvent_;  // request or answer
    bool isOutstanding_ = false;
    std::optional<uint32_t> offset_;
    uint32_t targetOffset_ = 0;
    CAverager roundTrips_;
};
