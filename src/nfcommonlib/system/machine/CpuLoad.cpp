#include "nfcommonlib/system/machine/CpuLoad.h"

#include <algorithm>
#include <utility>

#include "platform/threads/Clock.h"

namespace {

constexpr float kPeggedPercent = 99;

}  // namespace

int CCpuUsage::GetCpuUsage() {
    const auto now = platform::ReadCpuTimes();
    if (!now) return 0;
    const platform::CpuTimes before = std::exchange(last_, *now);
    return before.total == 0 ? 0 : static_cast<int>(platform::CpuLoadBetween(before, *now) * 100 + 0.5);
}

bool CCpuCoreLoads::Update() {
    const std::vector<platform::CpuTimes> now = platform::ReadCpuCoreTimes();
    const int64_t timeUs = platform::MonotonicUs(), processTimeUs = platform::ProcessCpuTimeUs();
    const std::vector<platform::CpuTimes> before = std::exchange(last_, now);
    const int64_t elapsedUs = timeUs - std::exchange(lastTimeUs_, timeUs);
    const int64_t workedUs = processTimeUs - std::exchange(lastProcessTimeUs_, processTimeUs);
    // A core that was switched on or off leaves nothing to compare.
    if (now.empty() || now.size() != before.size() || elapsedUs <= 0) return false;

    cores_.resize(now.size());
    for (size_t i = 0; i < now.size(); ++i) {
        cores_[i] = static_cast<float>(platform::CpuLoadBetween(before[i], now[i]) * 100);
    }
    const double machineUs = static_cast<double>(elapsedUs) * static_cast<double>(now.size());
    process_ = static_cast<float>(std::min(100.0 * static_cast<double>(workedUs) / machineUs, 100.0));
    return true;
}

std::string CCpuCoreLoads::GetPeggedText() const {
    std::string list;
    int count = 0;
    for (size_t i = 0; i < cores_.size(); ++i) {
        if (cores_[i] < kPeggedPercent) continue;
        list += (count++ > 0 ? ", " : "") + std::to_string(i);
    }
    if (count == 0) return "";
    return (count == 1 ? "CPU Core " : "CPU Cores ") + list + " pegged";
}

// --- Idle: no program switches these on ---

float CCpuCoreLoads::GetHighest() const {
    return cores_.empty() ? 0 : *std::max_element(cores_.begin(), cores_.end());
}

float CCpuCoreLoads::GetLowest() const {
    return cores_.empty() ? 0 : *std::min_element(cores_.begin(), cores_.end());
}
