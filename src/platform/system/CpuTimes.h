#pragma once

#include <cstdint>
#include <optional>
#include <vector>

namespace platform {

// What processors have done since the system started, in its clock ticks.
struct CpuTimes {
    uint64_t idle = 0;
    uint64_t total = 0;  // idle time included
};

std::optional<CpuTimes> ReadCpuTimes();                          // of all processors together
std::vector<CpuTimes> ReadCpuCoreTimes();                        // of each; empty when unknown
int64_t ProcessCpuTimeUs();                                      // of this process, all threads together
std::optional<double> ReadThreadUserSeconds(uint32_t threadId);  // of a thread of this process

// Share of the time between two readings in which the processor worked, 0 to 1.
double CpuLoadBetween(const CpuTimes& before, const CpuTimes& after);

}  // namespace platform
