#include "nfcommonlib/system/settings/SettingsFile.h"

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/settings/ProfileFile.h"
#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

struct Choice {
    std::string file;
    std::string sectionSuffix;
};

Choice& GetChoice() {
    static CNeverDestroyed<Choice> choice;
    return choice.Get();
}

}  // namespace

int ReadIniInt(int defaultValue, const char* section, const char* key) {
    return ReadProfileInt(GetIniFile(), GetIniSectionName(section), key, defaultValue);
}

std::string ReadIniString(const std::string& defaultText, const char* section, const char* key) {
    return ReadProfileString(GetIniFile(), GetIniSectionName(section), key, defaultText);
}

bool WriteIniInt(int value, const char* section, const char* key) {
    return WriteIniString(std::to_string(value).c_str(), section, key);
}

bool WriteIniString(const char* text, const char* section, const char* key) {
    return WriteProfileString(GetIniFile(), GetIniSectionName(section), key, text);
}

void SetIniFile(const std::string& path) {
    GetChoice().file = path;
}

void SetIniSectionSuffix(const std::string& suffix) {
    GetChoice().sectionSuffix = suffix;
}

std::string GetIniFile() {
    const std::string& file = GetChoice().file;
    return file.empty() ? GetIniPath() : file;
}

std::string GetIniSectionName(const char* section) {
    return (section ? section : "Default") + GetChoice().sectionSuffix;
}
