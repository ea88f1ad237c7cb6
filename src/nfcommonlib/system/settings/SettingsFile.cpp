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
    return ReadIniIntFromFile(GetIniFile(), defaultValue, section, key);
}

std::string ReadIniString(const std::string& defaultText, const char* section, const char* key) {
    return ReadIniStringFromFile(GetIniFile(), defaultText, section, key);
}

bool WriteIniInt(int value, const char* section, const char* key) {
    return WriteIniIntToFile(GetIniFile(), value, section, key);
}

int ReadIniIntFromFile(const std::string& file, int defaultValue, const char* section, const char* key) {
    return ReadProfileInt(file, GetIniSectionName(section), key, defaultValue);
}

std::string ReadIniStringFromFile(const std::string& file, const std::string& defaultText, const char* section,
                                  const char* key) {
    return ReadProfileString(file, GetIniSectionName(section), key, defaultText);
}

bool WriteIniIntToFile(const std::string& file, int value, const char* section, const char* key) {
    return WriteIniStringToFile(file, std::to_string(value).c_str(), section, key);
}

bool WriteIniStringToFile(const std::string& file, const char* text, const char* section, const char* key) {
    return WriteProfileString(file, GetIniSectionName(section), key, text);
}

void SetIniFile(const std::string& path) {
    GetChoice().file = path;
}

std::string GetIniFile() {
    const std::string& file = GetChoice().file;
    return file.empty() ? GetIniPath() : file;
}

std::string GetIniSectionName(const char* section) {
    return (section ? section : "Default") + GetChoice().sectionSuffix;
}

// --- Idle: no program switches these on ---

bool WriteIniString(const char* text, const char* section, const char* key) {
    return WriteIniStringToFile(GetIniFile(), text, section, key);
}

int ReadIniIntOrWriteDefault(int defaultValue, const char* section, const char* key) {
    ReadIniStringOrWriteDefault(std::to_string(defaultValue), section, key);
    return ReadIniInt(defaultValue, section, key);
}

std::string ReadIniStringOrWriteDefault(const std::string& defaultText, const char* section, const char* key) {
    const auto text = ReadProfileText(GetIniFile(), GetIniSectionName(section), key);
    if (!text) WriteIniString(defaultText.c_str(), section, key);
    return text.value_or(defaultText);
}

void SetIniFileFromModule(const std::string& modulePath) {
    SetIniFile(GetModuleIniPath(modulePath));
}

void SetIniSectionSuffix(const std::string& suffix) {
    GetChoice().sectionSuffix = suffix;
}
