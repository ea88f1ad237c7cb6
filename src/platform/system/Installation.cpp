#include "platform/system/Installation.h"

#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"

namespace platform {
namespace {

constexpr char kMarkerName[] = "installed";
constexpr char kStationRuntimeFolder[] = "/run/corvex";  // made by the service manager

bool HasMarker() {
    const std::string program = NativePath(ProgramPath());
    const std::string marker = program.substr(0, program.rfind('/') + 1) + kMarkerName;
    struct stat status = {};
    return lstat(marker.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_uid == 0;
}

}  // namespace

bool IsInstalled() {
    static const bool isInstalled = HasMarker();
    return isInstalled;
}

bool UsesStationFolders() {
    static const bool usesThem = IsInstalled() && access(kStationRuntimeFolder, W_OK) == 0;
    return usesThem;
}

// Looks every time: the login manager empties /dev/shm of a user's files when that user logs out.
std::string RuntimeFolder() {
    if (UsesStationFolders()) return kStationRuntimeFolder;
    return MakePrivateFolder("/dev/shm/corvex-" + std::to_string(geteuid()), UserDataFolder() + "/corvex/run");
}

std::string MakePrivateFolder(const std::string& wanted, const std::string& otherwise) {
    mkdir(wanted.c_str(), S_IRWXU);
    struct stat status = {};
    const bool isOurs = lstat(wanted.c_str(), &status) == 0 && S_ISDIR(status.st_mode) && status.st_uid == geteuid() &&
                        (status.st_mode & (S_IRWXG | S_IRWXO)) == 0;
    if (isOurs) return wanted;
    if (MakeFolders(otherwise)) chmod(NativePath(otherwise).c_str(), S_IRWXU);
    return otherwise;
}

}  // namespace platform
