#include "nfcommonlib/system/files/DiskDrives.h"

#include "nfcommonlib/logs/LogMgrClient.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/Disks.h"

namespace {

constexpr uint32_t kAccessViolation = 0xC0000005;
constexpr int kMostNested = 3;

thread_local const char* whereLabel = nullptr;
thread_local int nesting = 0;
CLogMgrClient* logClient = nullptr;

std::string ReadText(const platform::DiskInfo& disk, platform::DiskText which, const char* label) {
    SetThreadWhereLabel(label);
    const auto text = platform::ReadDiskText(disk, which);
    if (!text) AccessViolationFilter(kAccessViolation);
    SetThreadWhereLabel(nullptr);
    return text.value_or("EXCEPTION");
}

std::string MakeFriendlyName(const DiskDriveInfo& drive) {
    constexpr std::string_view kBusName = "ATA";  // in place of a vendor
    const bool hasVendor = !drive.vendorId.empty() && drive.vendorId != kBusName;
    return hasVendor ? TrimmedCopy(drive.vendorId + " " + drive.productId) : drive.productId;
}

}  // namespace

bool ListDiskDrives(std::vector<DiskDriveInfo>& out) {
    out.clear();
    const auto disks = platform::ListDisks();
    if (!disks) return false;
    for (const platform::DiskInfo& disk : *disks) {
        if (disk.sizeBytes == 0) continue;  // a card reader without a card
        DiskDriveInfo drive;
        drive.devicePath = disk.devicePath;
        drive.sizeBytes = disk.sizeBytes;
        drive.serialNumber = ReadText(disk, platform::DiskText::SerialNumber, "LPD: SERNO");
        drive.vendorId = ReadText(disk, platform::DiskText::Vendor, "LPD: VID");
        drive.productId = ReadText(disk, platform::DiskText::Product, "LPD: PID");
        drive.productRevision = ReadText(disk, platform::DiskText::Revision, "LPD: PRO");
        drive.friendlyName = MakeFriendlyName(drive);
        drive.displayName =
            FormatString("%s (%.01f GB)", (drive.friendlyName.empty() ? drive.devicePath : drive.friendlyName).c_str(),
                         static_cast<double>(drive.sizeBytes) * 1e-9);
        out.push_back(std::move(drive));
    }
    return !out.empty();
}

void SetThreadWhereLabel(const char* label) {
    whereLabel = label;
}

void SetAccessViolationLog(CLogMgrClient* client) {
    logClient = client;
}

int AccessViolationFilter(uint32_t code) {
    if (code != kAccessViolation || nesting > kMostNested) return 0;
    if (++nesting > kMostNested) return 0;  // for good: something is wrong beyond repair
    if (logClient) {
        logClient->Log(kLogError, "Access Violation exception in %s", whereLabel ? whereLabel : "UNKNOWN");
    }
    --nesting;
    return 1;
}
