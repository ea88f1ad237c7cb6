#include "nfprocbase/logs/SystemLog.h"

#include <string>
#include <vector>

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/system/files/DiskDrives.h"
#include "nfcommonlib/system/machine/NetworkAdapters.h"
#include "nfcommonlib/system/machine/SystemFacilities.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/system/SystemInfo.h"
#include "platform/threads/Thread.h"

namespace {

void LogProcessor(CLogMgrClient& log) {
    const std::string name = platform::ReadProcessorName();
    if (name.empty()) {
        log.Log(kLogInfo, "CPU....: %i cores", platform::ProcessorCount());
    } else {
        log.Log(kLogInfo, "CPU....: %s (%i cores)", name.c_str(), platform::ProcessorCount());
    }
}

void LogSystem(CLogMgrClient& log) {
    std::string name, version;
    int32_t code = 0;
    if (GetWindowsVersionName(name, code, version)) {
        log.Log(kLogInfo, "OS.....: %s (%s)", name.c_str(), version.c_str());
    }
}

void LogDiskInfo(CLogMgrClient& log) {
    std::vector<DiskDriveInfo> disks;
    SetAccessViolationLog(&log);
    (void)ListDiskDrives(disks);
    SetAccessViolationLog(nullptr);
    for (const DiskDriveInfo& disk : disks) {
        if (!disk.displayName.empty()) log.Log(kLogInfo, "Disk...: %s", disk.displayName.c_str());
    }
}

void LogAdapters(CLogMgrClient& log) {
    const auto primary = GetPrimaryAdapterEntry(), audio = SelectAoipAdapter();
    if (primary) log.Log(kLogInfo, "Main NIC: %s", primary->description.c_str());
    if (audio) log.Log(kLogInfo, "Sonaplex NIC: %s", audio->description.c_str());
    std::vector<NetworkAdapterInfo> adapters;
    if (!EnumerateNetworkAdapters(adapters)) return;
    for (const NetworkAdapterInfo& adapter : adapters) {
        const auto is = [&](const auto& other) {
            return other && EqualNoCase(other->adapterName, adapter.adapterName);
        };
        if (!is(primary) && !is(audio)) log.Log(kLogInfo, "Spare NIC: %s", adapter.description.c_str());
    }
}

}  // namespace

void LogSystemInfo(CLogMgrClient& log) {
    log.Log(kLogInfo, "System Info:");
    LogProcessor(log);
    log.Log(kLogInfo, "RAM....: %.01f GB", static_cast<double>(GetTotalMemoryMB()) / 1024);
    LogSystem(log);
    LogDiskInfo(log);
    LogAdapters(log);
}
