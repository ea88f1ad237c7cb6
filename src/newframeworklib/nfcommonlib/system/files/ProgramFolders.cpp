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

std::string GetAppDataFolder(std::string_view subfolder) {
    const std::string folder = platform::UserDataFolder().append("/").append(subfolder).append("/");
    CreateDirectoryPath(folder);
    return folder;
}

void CreateDirectoryPath(std::string_view path) {
    (void)platform::MakeFolders(path);
}
