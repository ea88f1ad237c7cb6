#include "platform/files/KnownFolders.h"

#include <cstdlib>

#include "platform/files/File.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

// Desktops name them in the user's language, and note that in a line such as XDG_DESKTOP_DIR="$HOME/Bureau".
std::string FindUserFolder(const std::string& user, const std::string& name, const std::string& usual) {
    constexpr std::string_view kHome = "$HOME";
    const std::string start = "\nXDG_" + name + "_DIR=\"";
    const char* const config = std::getenv("XDG_CONFIG_HOME");
    const std::string path = (config && *config ? TextFromName(config) : user + "/.config") + "/user-dirs.dirs";
    const std::string lines = "\n" + TextFromName(ReadWholeFile(path).value_or(""));
    const size_t key = lines.find(start);
    if (key == lines.npos) return user + usual;
    const size_t begin = key + start.size();
    std::string folder = lines.substr(begin, lines.find('"', begin) - begin);
    if (folder.starts_with(kHome)) folder.replace(0, kHome.size(), user);
    if (folder.ends_with('/')) folder.pop_back();
    return folder;
}

}  // namespace

KnownFolders GetKnownFolders() {
    const char* const home = std::getenv("HOME");
    const std::string user = home ? TextFromName(home) : "";
    return {.localData = UserDataFolder(),
            .roamingData = UserDataFolder(),
            .commonData = "/var/lib",
            .programs = "/opt",
            .system = "/usr",
            .systemPrograms = "/usr/bin",
            .documents = FindUserFolder(user, "DOCUMENTS", "/Documents"),
            .desktop = FindUserFolder(user, "DESKTOP", "/Desktop")};
}

bool HasDisplay() {
    return std::getenv("DISPLAY") || std::getenv("WAYLAND_DISPLAY");
}

}  // namespace platform
