#pragma once

#include <map>
#include <vector>

#include "aoip/clock/PtpMessage.h"
#include "platform/threads/Clock.h"

namespace aoip {

// A port of a clock, as heard on one of our interfaces.
struct CSxPtpKey {
    uint64_t clockIdentity = 0;
    uint16_t portNumber = 0;
    uint8_t interfaceIndex = 0;

    auto operator<=>(const CSxPtpKey&) const = default;
};

struct CSxPtpClock {
    CSxPtpKey key;
    PtpQuality quality;
    int logSyncInterval = 0, logAnnounceInterval = 0;
    platform::TickMs lastAnnounce = 0, lastMessage = 0;
    uint32_t sourceIp = 0;

    bool IsFast() const { return logSyncInterval <= -3; }  // eight Syncs a second: enough to steer by
    bool IsExpired(platform::TickMs now) const;
};

// The candidates for master, best first. A clock is listed once its Sync and then its Announce were heard.
class CPtpClockList {
public:
    static constexpr size_t kMaxClocks = 8;

    void Hear(const CSxPtpKey& key, const PtpMessage& message, uint32_t sourceIp, platform::TickMs now);
    void DropExpired(platform::TickMs now);
    void Clear();

    const std::vector<CSxPtpClock>& GetClocks() const { return clocks_; }
    const CSxPtpClock* GetMaster() const { return clocks_.empty() ? nullptr : &clocks_.front(); }

private:
    struct CSxPtpSyncTracker {
        int logInterval = 0;
        platform::TickMs lastSync = 0;
    };

    void Track(const CSxPtpKey& key, int logInterval, platform::TickMs now);
    void Rank();

    std::vector<CSxPtpClock> clocks_;
    std::map<CSxPtpKey, CSxPtpSyncTracker> trackers_;
};

}  // namespace aoip
