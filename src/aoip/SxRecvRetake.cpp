#include "aoip/SxRecvRetake.h"

namespace aoip {

void CSxRecvRetake::Reset(TickMs now) {
    intervalMs_ = kFirstIntervalMs;
    lastData_ = lastRetake_ = now;
}

CSxRecvRetake::Action CSxRecvRetake::Tick(const Observation& observation, TickMs now) {
    constexpr int kLongestIntervalMs = 60000;
    if (!observation.isAnySubscribed || observation.isAnyReceiving || observation.hasClock) {
        Reset(now);
        if (now - lastSingleRetake_ <= kFirstIntervalMs) return Action::None;
        lastSingleRetake_ = now;
        return Action::RetakeSilent;
    }
    if (static_cast<int32_t>(now - lastRetake_) <= intervalMs_) return Action::None;
    lastRetake_ = now;
    if (intervalMs_ >= kLongestIntervalMs) return Action::RetakeAll;

    log_.Log(kLogWarning, "%s No data for %u seconds, trying to re-take all channels", network_,
             (now - lastData_) / 10000 * 10);
    intervalMs_ += kFirstIntervalMs;
    if (intervalMs_ >= kLongestIntervalMs)
        log_.Log(kLogWarning, "%s Will try to re-take indefinitely every %i seconds.", network_,
                 kLongestIntervalMs / 1000);
    return Action::RetakeAll;
}

}  // namespace aoip
