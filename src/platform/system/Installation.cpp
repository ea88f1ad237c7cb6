#include "platform/system/Installation.h"

#include <cstdlib>
#include <string_view>

#include <sys/stat.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/system/ModulePath.h"

namespace platform {
namespace {

constexpr char kMarkerName[] = "installed";
constexpr char kStationRuntimeFolder[] = "/run/corvex";  // made by the service manager

bool HasMarkerBeside(const std::string& path) {
    const std::string file = NativePath(path);
    const std::string marker = file.substr(0, file.rfind('/') + 1) + kMarkerName;
    struct stat status = {};
    return lstat(marker.c_str(), &status) == 0 && S_ISREG(status.st_mode) && status.st_uid == 0;
}

// The front panel's GUI has no marker beside it, but the service manager names the folder to all that its units start.
bool IsPartOfStation() {
    const char* const folder = std::getenv("RUNTIME_DIRECTORY");
    return folder && std::string_view(folder) == kStationRuntimeFolder && access(folder, W_OK) == 0;
}

}  // namespace

bool IsInstalled() {
    static const bool isInstalled = HasMarkerBeside(ProgramPath());
    return isInstalled;
}

bool IsModuleInstalled() {
    const std::string module = ModulePath();
    return IsInstalled() || (module.find('/') != module.npos && HasMarkerBeside(module));
}

bool UsesStationFolders() {
    static const bool usesThem = IsInstalled() && access(kStationRuntimeFolder, W_OK) == 0;
    return usesThem;
}

// Looks every time: the login manager empties /dev/shm of a user's files when that user logs out.
std::string RuntimeFolder() {
    if (UsesStationFolders() || IsPartOfStation()) return kStationRuntimeFolder;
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
