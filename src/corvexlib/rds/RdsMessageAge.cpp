#include "corvexlib/rds/RdsMessageAge.h"

int CRdsMessageAge::Update(const std::string& ps, const std::string& rt, const std::string& defaultPs,
                           const std::string& defaultRt, platform::TickMs now) {
    const bool isNews = (ps != ps_ && ps != defaultPs) || (rt != rt_ && rt != defaultRt);
    ps_ = ps;
    rt_ = rt;
    if (isNews) changeTime_ = now;
    const platform::TickMs seconds = (now - changeTime_) / 1000;
    if (seconds <= kLongestSeconds) return static_cast<int>(seconds);
    changeTime_ = now - platform::TickMs{kLongestSeconds} * 1000;
    return kLongestSeconds;
}
