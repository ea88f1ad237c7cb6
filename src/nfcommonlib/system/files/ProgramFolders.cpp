#include "nfcommonlib/system/files/ProgramFolders.h"

#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"

std::string GetModuleFolder() {
    std::string folder;
    SplitPath(platform::ProgramPath(), &folder, nullptr);
    return folder;
}

std::string GetModulePathWithSuffix(std::string_view suffix, std::string_view extension) {
    return StripFileExtension(platform::ProgramPath()).append(suffix).append(extension);
}

std::string StripFileExtension(std::string_view path) {
    std::string folder, name;
    SplitPath(path, &folder, &name);
    return folder + StripExtension(name);
}

std::string GetIniPath() {
    return GetModulePathWithSuffix("", ".ini");
}

std::string GetModuleIniPath(std::string_view modulePath, std::string_view suffix) {
    return StripFileExtension(modulePath).append(suffix).append(".ini");
}

std::string GetAppDataFolder(std::string_view subfolder) {
    const std::string folder = platform::UserDataFolder().append("/").append(subfolder).append("/");
    CreateDirectoryPath(folder);
    return folder;
}

std::optional<std::string> FindExistingFile(std::string_view folder, std::string_view name, bool requireNonEmpty) {
    std::string path = BackslashesToSlashes(folder);
    if (!path.ends_with('/')) path += '/';
    for (const platform::FileInfo& entry : platform::ListFolder(path)) {
        if (entry.isFolder || !WildcardMatchNoCase(name, entry.name)) continue;
        if (requireNonEmpty && entry.size == 0) break;
        return path + entry.name;
    }
    return std::nullopt;
}

void CreateDirectoryPath(std::string_view path) {
    (void)platform::MakeFolders(path);
}

// --- Idle: no program switches these on ---

std::string GetModuleAppDataFolder(std::string_view modulePath) {
    return GetAppDataFolder(StripExtension(GetFileNamePart(modulePath)));
}

std::string GetProgramAppDataFolder() {
    return GetModuleAppDataFolder(platform::ProgramPath());
}

std::string MakeFullPathFromName(std::string_view name) {
    const bool isBare = name.find_first_of("/\\") == std::string_view::npos;
    return isBare ? platform::HomeFolder().append("/").append(name) : std::string(name);
}
