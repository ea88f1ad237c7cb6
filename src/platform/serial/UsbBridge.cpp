#include "platform/serial/UsbBridge.h"

#include <fcntl.h>
#include <limits.h>
#include <stdlib.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/threads/Clock.h"

namespace platform {
namespace {

constexpr char kUsbDevices[] = "/sys/bus/usb/devices/";

bool IsBridge(const std::string& place, const std::string& root) {
    const bool isPlace = place.find('-') != std::string::npos && place.find_first_not_of("0123456789-.") == place.npos;
    const std::string folder = root + kUsbDevices + place;
    return isPlace && ReadWholeFile(folder + "/idVendor") == "10c4\n" &&
           ReadWholeFile(folder + "/idProduct") == "ea60\n";
}

// The kernel's files are written in place.
bool WriteAttribute(const std::string& path, char value) {
    const int fd = open(path.c_str(), O_WRONLY | O_CLOEXEC);
    if (fd < 0) return false;
    const bool isWritten = write(fd, &value, 1) == 1;
    close(fd);
    return isWritten;
}

}  // namespace

std::optional<std::string> FindUsbBridge(const std::string& device, const std::string& root) {
    char resolved[PATH_MAX];
    if (!realpath(device.c_str(), resolved)) return std::nullopt;
    const std::string path = resolved, name = path.substr(path.rfind('/') + 1);
    // A bridge has one interface, whose folder holds one named like the device.
    for (const FileInfo& entry : ListFolder(root + kUsbDevices)) {
        const bool hasDevice = FolderExists(root + kUsbDevices + entry.name + ":1.0/" + name);
        if (hasDevice && IsBridge(entry.name, root)) return entry.name;
    }
    return std::nullopt;
}

bool ReplugUsbBridge(const std::string& place, const std::string& root) {
    constexpr uint32_t kOffMs = 200;
    const std::string path = root + kUsbDevices + place + "/authorized";
    if (!IsBridge(place, root) || !WriteAttribute(path, '0')) return false;
    SleepMs(kOffMs);
    return WriteAttribute(path, '1');
}

}  // namespace platform
