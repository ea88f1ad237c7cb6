#include "nfguipages/services/power/VoDivMonitorPower.h"

#include <algorithm>
#include <utility>

#include "newframeworklib/params/NfParameter.h"
#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

constexpr uint32_t kWakingMs = 2600;
constexpr uint32_t kLongestIdleMs = 1 << 30;  // counted, so that the difference of ticks never wraps

}  // namespace

CVoDivMonitorPower::CVoDivMonitorPower(CVoDivMonitorPowerParams params)
    : params_(std::move(params)),
      watch_(
          [this](CNfParameter& parameter, int kind) {
              if (&parameter == params_.wake && kind == NfKind::Command) Activity();
          },
          "CVoDivMonitorPower") {
    watch_.Watch(params_.wake);
    watch_.Watch(params_.idleTime);  // so that the engine keeps it up to date
}

void CVoDivMonitorPower::Check() {
    if (!params_.idleTime) return;
    const platform::TickMs now = platform::TickCount();
    const uint32_t idleMs = std::min(now - lastActivity_, kLongestIdleMs);
    lastActivity_ = now - idleMs;

    const int64_t limitMs = int64_t{params_.idleTime->GetValue()} * 1000;
    const bool isIdle = limitMs > 0 && idleMs > limitMs;
    if (isIdle) {
        lastIdle_ = now;
    } else if (!WokeRecently()) {
        lastIdle_.reset();
    }
    if (std::exchange(isOn_, !isIdle) != !isIdle) Switch(!isIdle);
}

bool CVoDivMonitorPower::WokeRecently() const {
    return lastIdle_ && platform::TickCount() - *lastIdle_ < kWakingMs;
}

void CVoDivMonitorPower::Switch(bool on) {
    isScreenOff_ = !on;
    if (params_.mute) {
        params_.mute->SetValue(nullptr, !on, NF_CLIENT);
    } else {
        isScreenOff_ &= params_.switchScreen(on);
        DebugPrintf("%s monitor\n", on ? "Waking" : "Muting");
    }
    if (params_.onMonitorPower) params_.onMonitorPower(on);
}

}  // namespace nfgui
