#include "platform/files/Disks.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include <sys/stat.h>

#include "platform/files/File.h"

namespace platform {
namespace {

constexpr uint64_t kSectorBytes = 512;  // the unit of all sizes here, whatever the disk uses
constexpr uint64_t kMostTextBytes = 4096;
constexpr std::string_view kSerialPage = "vpd_pg80";  // a page of the SCSI standard: four bytes, then the text
constexpr size_t kSerialPageHeader = 4;

std::string diskFolder = "/sys/block/";

std::string TrimText(std::string_view text) {
    const auto isBlank = [](char c) { return c == ' ' || c == '\n' || c == '\0'; };
    while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
    while (!text.empty() && isBlank(text.back())) text.remove_suffix(1);
    return std::string(text);
}

std::vector<std::string_view> FilesOf(DiskText which) {
    switch (which) {
        case DiskText::SerialNumber:
            return {"device/serial", "serial", "device/vpd_pg80"};
        case DiskText::Vendor:
            return {"device/vendor"};
        case DiskText::Product:
            return {"device/model", "device/name"};
        default:
            return {"device/firmware_rev", "device/rev", "device/fwrev"};
    }
}

}  // namespace

std::optional<std::vector<DiskInfo>> ListDisks() {
    if (!FolderExists(diskFolder)) return {};
    std::vector<DiskInfo> out;
    for (const FileInfo& entry : ListFolder(diskFolder)) {
        const bool isOptical = entry.name.starts_with("sr");
        if (isOptical || !FolderExists(diskFolder + entry.name + "/device")) continue;
        const std::string size = ReadWholeFile(diskFolder + entry.name + "/size").value_or("");
        uint64_t sectors = 0;
        std::from_chars(size.data(), size.data() + size.size(), sectors);
        out.push_back({"/dev/" + entry.name, sectors * kSectorBytes});
    }
    return out;
}

std::optional<std::string> ReadDiskText(const DiskInfo& disk, DiskText which) {
    const std::string folder = diskFolder + disk.devicePath.substr(disk.devicePath.rfind('/') + 1) + "/";
    for (const std::string_view file : FilesOf(which)) {
        const std::string path = folder + std::string(file);
        if (!GetFileInfo(path)) continue;
        const auto text = ReadWholeFile(path, kMostTextBytes);
        if (!text) return {};
        const bool isPage = file.ends_with(kSerialPage);
        const std::string found = TrimText(isPage ? text->substr(std::min(kSerialPageHeader, text->size())) : *text);
        const bool isNumber = found.starts_with("0x");  // of a virtual disk's bus, no name
        if (!found.empty() && !isNumber) return found;
    }
    return "";
}

std::optional<uint64_t> GetFreeBytesOfMedium(const std::string& folder) {
    const std::string native = NativePath(folder);
    struct stat own = {}, parent = {};
    const bool isMounted =
        stat(native.c_str(), &own) == 0 && stat((native + "/..").c_str(), &parent) == 0 && own.st_dev != parent.st_dev;
    const std::optional<DiskSpace> space = isMounted ? GetDiskSpace(folder) : std::nullopt;
    return space ? std::optional(space->freeBytes) : std::nullopt;
}

void SetDiskFolder(const std::string& folder) {
    diskFolder = folder + "/";
}

}  // namespace platform
