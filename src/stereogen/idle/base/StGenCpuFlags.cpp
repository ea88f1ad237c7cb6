#include "stereogen/idle/base/StGenCpuFlags.h"

#include "platform/system/CpuInfo.h"

const StGenCpuFlags& StGenDetectCpu() {
    static const StGenCpuFlags flags = [] {
        const platform::CpuInfo info = platform::ReadCpuInfo();
        return StGenCpuFlags{info.avx2 ? 3 : info.sse2 ? 2 : 1, info.physicalCores, info.logicalProcessors};
    }();
    return flags;
}
