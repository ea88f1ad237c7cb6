#include "platform/system/CpuTimes.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <ctime>
#include <string>

#include <unistd.h>

#include "platform/files/File.h"

namespace platform {
namespace {

// "cpu3 user nice system idle iowait irq softirq steal ...": guests are part of user.
struct CpuLine {
    bool isOfOneCore = false;
    CpuTimes times;
};

std::optional<CpuLine> ParseLine(const std::string& line) {
    if (!line.starts_with("cpu")) return {};
    const size_t nameEnd = std::min(line.find(' '), line.size());
    std::array<unsigned long long, 8> fields = {};
    auto& [user, nice, system, idle, ioWait, irq, softIrq, steal] = fields;
    const int count = std::sscanf(line.c_str() + nameEnd, "%llu %llu %llu %llu %llu %llu %llu %llu", &user, &nice,
                                  &system, &idle, &ioWait, &irq, &softIrq, &steal);
    if (count < 4) return {};
    CpuLine out{nameEnd > 3, {.idle = idle + ioWait}};
    for (const unsigned long long field : fields) out.times.total += field;
    return out;
}

std::vector<CpuTimes> ReadLines(bool ofOneCore) {
    std::vector<CpuTimes> out;
    const std::string text = ReadWholeFile("/proc/stat").value_or("");
    for (size_t start = 0; start < text.size();) {
        const size_t end = std::min(text.find('\n', start), text.size());
        const auto line = ParseLine(text.substr(start, end - start));
        if (!line) break;  // all processors stand first
        if (line->isOfOneCore == ofOneCore) out.push_back(line->times);
        start = end + 1;
    }
    return out;
}

}  // namespace

std::optional<CpuTimes> ReadCpuTimes() {
    const std::vector<CpuTimes> lines = ReadLines(false);
    return lines.empty() ? std::nullopt : std::optional(lines[0]);
}

std::vector<CpuTimes> ReadCpuCoreTimes() {
    return ReadLines(true);
}

int64_t ProcessCpuTimeUs() {
    timespec time = {};
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return int64_t{time.tv_sec} * 1'000'000 + time.tv_nsec / 1000;
}

// The name in brackets may hold anything; the time is the twelfth field behind it.
std::optional<double> ReadThreadUserSeconds(uint32_t threadId) {
    const std::string line = ReadWholeFile("/proc/self/task/" + std::to_string(threadId) + "/stat").value_or("");
    const std::string fields = line.substr(line.rfind(')') + 1);
    double ticks = 0;
    if (std::sscanf(fields.c_str(), "%*s %*s %*s %*s %*s %*s %*s %*s %*s %*s %*s %lf", &ticks) != 1)
        return std::nullopt;
    return ticks / static_cast<double>(sysconf(_SC_CLK_TCK));
}

double CpuLoadBetween(const CpuTimes& before, const CpuTimes& after) {
    // The time spent waiting for disks may run backwards a little.
    const auto total = static_cast<double>(static_cast<int64_t>(after.total - before.total));
    const auto idle = static_cast<double>(static_cast<int64_t>(after.idle - before.idle));
    return total > 0 ? std::clamp(1 - idle / total, 0.0, 1.0) : 0;
}

}  // namespace platform
