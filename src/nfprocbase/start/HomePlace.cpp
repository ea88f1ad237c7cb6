#include "nfprocbase/start/HomePlace.h"

#include <algorithm>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "platform/files/File.h"
#include "platform/files/KnownFolders.h"

namespace {

constexpr char kSeparators[] = "/\\";

bool IsAbsolute(const std::string& path) {
    return path.find(':', 1) != std::string::npos || path.find_first_of(kSeparators) == 0;
}

std::string WithSeparator(std::string folder) {
    if (folder.find_last_of(kSeparators) != folder.size() - 1) folder += '/';
    return folder;
}

std::string FolderOfKind(HomeFolderKind kind, const std::string& programBaseName) {
    if (kind == HomeFolderKind::Program) return GetModuleFolder();
    const platform::KnownFolders folders = platform::GetKnownFolders();
    const std::string& data = kind == HomeFolderKind::CommonData ? folders.commonData : folders.localData;
    return data + "/" + programBaseName + "/";
}

std::string FindFolder(const CNfProcBaseInitStruct& setup, const NfHomePlaceSource& source) {
    std::string choice;
    if (!setup.ignoreIniFolder && !GetOptionStringIfPresent(source.commandLine, "ini_folder", choice)) {
        choice = source.iniFolder;
    }
    if (choice.empty()) return FolderOfKind(setup.homeFolderKind, source.programBaseName);
    if (EqualNoCase(choice, "exe")) return FolderOfKind(HomeFolderKind::Program, source.programBaseName);
    if (EqualNoCase(choice, "localappdata")) return FolderOfKind(HomeFolderKind::UserData, source.programBaseName);
    if (EqualNoCase(choice, "appdata")) return FolderOfKind(HomeFolderKind::CommonData, source.programBaseName);
    return WithSeparator(IsAbsolute(choice) ? choice : GetModuleFolder() + choice);
}

std::string FindUniqueName(const CNfProcBaseInitStruct& setup, const NfHomePlaceSource& source) {
    if (!setup.uniqueName.empty()) return setup.uniqueName;
    if (setup.uniqueNameKind == 1) return source.programBaseName + setup.uniqueNameSuffix;
    return setup.productName.GetLongestText() + " - " + source.hostName;
}

}  // namespace

NfHomePlace FindHomePlace(const CNfProcBaseInitStruct& setup, const NfHomePlaceSource& source) {
    NfHomePlace place;
    const std::string base = GetOptionString(source.commandLine, "ini_base");
    const size_t nameAt = base.find_last_of(kSeparators) + 1;  // 0 without a folder
    place.folder = base.substr(0, nameAt);
    place.uniqueName = base.substr(nameAt);
    if (!place.uniqueName.empty()) place.uniqueName += setup.uniqueNameSuffix;

    if (place.folder.empty()) place.folder = FindFolder(setup, source);
    if (place.uniqueName.empty()) place.uniqueName = FindUniqueName(setup, source);
    (void)platform::MakeFolders(place.folder);  // a failure shows at the first file
    return place;
}

std::string ProgramBaseName(const std::string& programPath) {
    std::string name = StripExtension(GetFileNamePart(programPath));
    const size_t end = name.find_last_not_of("0123456789") + 1;
    const std::string digits = name.substr(end);
    const auto trim = [&name] {
        constexpr char kBlanks[] = " -_";
        name.erase(0, std::min(name.find_first_not_of(kBlanks), name.size()));
        name.erase(name.find_last_not_of(kBlanks) + 1);
    };
    name.erase(end);
    trim();
    for (const char* const kind : {"app", "svc"}) {
        if (name.size() < 3 || !EqualNoCase(name.substr(name.size() - 3), kind)) continue;
        name.erase(name.size() - 3);
        break;
    }
    const size_t significant = digits.find_first_not_of('0');
    return significant == std::string::npos ? name : name + digits.substr(significant);
}
