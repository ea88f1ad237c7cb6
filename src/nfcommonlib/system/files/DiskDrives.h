#pragma once

#include <cstdint>
#include <string>
#include <vector>

class CLogMgrClient;

struct DiskDriveInfo {
    std::string displayName;  // "Samsung SSD 970 (500.1 GB)"
    std::string friendlyName;
    uint64_t sizeBytes = 0;
    std::string devicePath;
    // What the drive's firmware tells; "EXCEPTION" where reading it failed.
    std::string serialNumber;
    std::string vendorId;
    std::string productId;
    std::string productRevision;
};

// The disks in this computer. False when there is none or they cannot be listed.
[[nodiscard]] bool ListDiskDrives(std::vector<DiskDriveInfo>& out);

// Reads that may fail in ways their author cannot foresee name the place first, and report a failure here.

void SetThreadWhereLabel(const char* label);  // a literal, or null
void SetAccessViolationLog(CLogMgrClient* client);

// 1: handled here, and logged with the place; 0: not an access violation, or one too many inside another.
int AccessViolationFilter(uint32_t code);
