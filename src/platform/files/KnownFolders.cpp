#include "platform/files/KnownFolders.h"

#include <cstdlib>

#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace platform {

KnownFolders GetKnownFolders() {
    const char* const home = std::getenv("HOME");
    const std::string user = home ? TextFromUtf8(home) : "";
    return {.localData = UserDataFolder(),
            .roamingData = UserDataFolder(),
            .commonData = "/var/lib",
            .programs = "/opt",
            .system = "/usr",
            .systemPrograms = "/usr/bin",
            .documents = user + "/Documents",
            .desktop = user + "/Desktop"};
}

bool HasDisplay() {
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

}  // namespace platform
