#include "platform/CpuInfo.h"

#include <fstream>
#include <set>
#include <string>
#include <utility>

namespace platform {

namespace {

int ReadNumber(const std::string& path) {
    std::ifstream file(path);
    int number = -1;
    file >> number;
    return file ? number : -1;
}

}  // namespace

CpuInfo ReadCpuInfo() {
    CpuInfo info;
#if defined(__x86_64__)
    info.avx2 = __builtin_cpu_supports("avx2") != 0;
    info.sse2 = __builtin_cpu_supports("sse2") != 0;
#endif
    // A processor that is switched off has no topology; numbers may have gaps.
    constexpr int kMostProcessors = 1024;
    std::set<std::pair<int, int>> cores;
    int processors = 0;
    for (int i = 0; i < kMostProcessors; ++i) {
        const std::string topology = "/sys/devices/system/cpu/cpu" + std::to_string(i) + "/topology/";
        const int core = ReadNumber(topology + "core_id");
        if (core < 0) continue;
        ++processors;
        cores.emplace(ReadNumber(topology + "physical_package_id"), core);
    }
    if (processors > 0) {
        info.logicalProcessors = processors;
        info.physicalCores = static_cast<int>(cores.size());
    }
    return info;
}

}  // namespace platform
