#pragma once

namespace platform {

struct CpuInfo {
    bool avx2 = false;  // usable: the operating system keeps the wide registers too
    bool sse2 = false;
    int physicalCores = 0;
    int logicalProcessors = 0;
};

CpuInfo ReadCpuInfo();

}  // namespace platform
