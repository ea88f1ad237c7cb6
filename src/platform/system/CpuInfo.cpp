#include "platform/system/CpuInfo.h"

#include <fstream>
#include <set>
#include <string>
#include <utility>

#include "platform/threads/Thread.h"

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
    // Containers may hide the topology.
    info.logicalProcessors = processors > 0 ? processors : ProcessorCount();
    info.physicalCores = processors > 0 ? static_cast<int>(cores.size()) : info.logicalProcessors;
    return info;
}

}  // namespace platform
