#pragma once

#include <vector>

#include "aoip/wire/SxLog.h"

namespace aoip {

// Decides when the groups of one network are joined anew, because a switch may have forgotten us. When all is silent,
// everything is re-taken, ever more rarely; while the network is alive, only the channels that get nothing.
class CSxRecvRetake {
public:
    static constexpr int kFirstIntervalMs = 10000;

    struct Observation {
        bool isAnySubscribed = false, isAnyReceiving = false, hasClock = false;
    };
    enum class Action { None, RetakeSilent, RetakeAll };

    explicit CSxRecvRetake(const char* network) : network_(network) {}  // its name in the log

    void Reset(TickMs now);
    Action Tick(const Observation& observation, TickMs now);

private:
    const char* const network_;
    int intervalMs_ = kFirstIntervalMs;
    TickMs lastData_ = 0, lastRetake_ = 0, lastSingleRetake_ = 0;
    CSxLog log_;
};

}  // namespace aoip
