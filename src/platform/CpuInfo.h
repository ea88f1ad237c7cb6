#pragma once

namespace platform {

struct CpuInfo {
    bool avx2 = false;  // usable: the operating system keeps the wide registers too
    bool sse2 = false;
    int physicalCores = -1;  // -1: unknown
    int logicalProcessors = -1;
};

CpuInfo ReadCpuInfo();

}  // namespace platform
