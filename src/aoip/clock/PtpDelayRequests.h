#pragma once

#include <random>

#include "aoip/clock/PtpMessage.h"
#include "aoip/wire/SxLog.h"

namespace aoip {

// When to send a Delay_Req, and what. The answers give no path delay here; masters and switches only expect a slave to
// ask, at the rate that the master names.
class CSxClockPTP_DelayReq {
public:
    // With each time message of the master that was used.
    void Prepare(const PtpMessage& time, uint32_t interfaceIp, int interfaceIndex, TickMs now);
    void SetLogInterval(int requested);
    void Reset();

    std::optional<std::array<uint8_t, 44>> TakeDue(TickMs now);
    std::optional<uint32_t> GetMsToNext(TickMs now) const;  // none when that waits for the master's next message
    int GetInterfaceIndex() const { return message_.portNumber; }

private:
    static constexpr int kFastestLogInterval = -5, kMasterGoneMs = 10000;

    PtpMessage message_{.sequence = 0x8000, .logInterval = kFastestLogInterval};
    CEventStamp lastSync_;
    std::optional<TickMs> next_;
    int jitterMs_ = 0;
    std::minstd_rand random_{static_cast<uint32_t>(platform::MonotonicNs())};
};

}  // namespace aoip
