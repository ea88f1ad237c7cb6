#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace platform {

struct DiskInfo {
    std::string devicePath;  // "/dev/sda"
    uint64_t sizeBytes = 0;
};

// The disks of this computer, without drives for optical media and those that only exist in memory or in a file.
// None when they cannot be listed.
std::optional<std::vector<DiskInfo>> ListDisks();

// What a disk tells of itself. Empty when it does not, none when that cannot be read.
enum class DiskText { SerialNumber, Vendor, Product, Revision };
std::optional<std::string> ReadDiskText(const DiskInfo& disk, DiskText which);

// Room on the medium that is mounted at this very folder. None without one: the bare folder lies on the system's disk.
std::optional<uint64_t> GetFreeBytesOfMedium(const std::string& folder);

// Where the system describes its disks; another folder for tests.
void SetDiskFolder(const std::string& folder);

}  // namespace platform
