#include "aoip/clock/PtpClockList.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace aoip {

namespace {

constexpr size_t kMaxTrackers = 100;
constexpr uint32_t kTrackerLifeMs = 5000;

bool RanksBefore(const CSxPtpClock& a, const CSxPtpClock& b) {
    return a.IsFast() != b.IsFast() ? a.IsFast() : a.quality < b.quality;
}

}  // namespace

bool CSxPtpClock::IsExpired(platform::TickMs now) const {
    const auto isOverdue = [now](platform::TickMs last, int logInterval, int64_t leastMs) {
        return now - last > std::max(3 * PtpIntervalMs(logInterval), leastMs);
    };
    return isOverdue(lastAnnounce, logAnnounceInterval, 5000) || isOverdue(lastMessage, logSyncInterval, 2000);
}

void CPtpClockList::Hear(const CSxPtpKey& key, const PtpMessage& message, uint32_t sourceIp, platform::TickMs now) {
    const int logInterval = PtpUsableLogInterval(message.logInterval);
    if (message.type == PtpMessage::kSync) Track(key, logInterval, now);
    // An Announce counts only while Syncs are heard, so that a master which goes on without them expires as well.
    const auto tracker = trackers_.find(key);
    const bool isAnnounce = message.type == PtpMessage::kAnnounce && tracker != trackers_.end();
    auto clock = std::ranges::find(clocks_, key, &CSxPtpClock::key);
    bool mayChangeRank = clock == clocks_.end();
    if (clock == clocks_.end()) {
        if (!isAnnounce) return;
        clock = clocks_.insert(clocks_.end(), {.key = key, .logSyncInterval = tracker->second.logInterval});
    }
    clock->sourceIp = sourceIp;
    clock->lastMessage = now;
    if (isAnnounce) {
        mayChangeRank |= std::exchange(clock->quality, message.quality) != message.quality;
        clock->logAnnounceInterval = logInterval;
        clock->lastAnnounce = now;
    } else if (message.type == PtpMessage::kSync) {
        mayChangeRank |= std::exchange(clock->logSyncInterval, logInterval) != logInterval;
    }
    if (mayChangeRank) Rank();
}

void CPtpClockList::Track(const CSxPtpKey& key, int logInterval, platform::TickMs now) {
    if (trackers_.size() < kMaxTrackers || trackers_.contains(key)) trackers_[key] = {logInterval, now};
}

// Equals keep their order, so that a master heard on both networks is not swapped for itself.
void CPtpClockList::Rank() {
    std::ranges::stable_sort(clocks_, RanksBefore);
    if (clocks_.size() > kMaxClocks) clocks_.pop_back();
    DebugPrintf("%zu clocks:\n", clocks_.size());
    for (size_t i = 0; i < clocks_.size(); ++i) {
        DebugPrintf("%zu: Prio %i, IF %i\n", i, clocks_[i].quality.priority1, clocks_[i].key.interfaceIndex);
    }
}

void CPtpClockList::DropExpired(platform::TickMs now) {
    std::erase_if(trackers_, [now](const auto& entry) { return now - entry.second.lastSync > kTrackerLifeMs; });
    if (std::erase_if(clocks_, [now](const CSxPtpClock& clock) { return clock.IsExpired(now); }) > 0)
        DebugPrintf("expired: deleting!\n");
}

void CPtpClockList::Clear() {
    clocks_.clear();
    trackers_.clear();
}

}  // namespace aoip
