#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "newframeworklib/settings/VirtualPreset.h"

struct CNfProductInfo;

namespace farview {

// "Corvex - studio-1 - Remote.ini" and "Corvex - FrontPanel.ini". Whatever the engine calls itself, they are plain
// names.
std::string RemoteSettingsName(const CNfProductInfo& product);
std::string FrontPanelSettingsName(const CNfProductInfo& product);

// Empties settings that are too old to be understood.
void CheckSettingsVersion(CVirtualPreset_file& settings);

// True unless the operator holds the left Shift key and says no.
bool AskToUseSavedSettings(const std::string& caption);

// The settings files of one connection's windows. A file stays until the end, also when its window has closed: the link
// keeps its own settings in the first. The option "ini_file" may name the file that holds the launcher's connections:
// they stay as the launcher has them.
class CSessionSettings {
public:
    // The first is for the first window; further ones are numbered: "... - Remote (2).ini".
    explicit CSessionSettings(std::string firstPath) : firstPath_(std::move(firstPath)) {}

    CVirtualPreset_file& Open(int number, bool useSaved);  // from 0; one that is open stays as it is
    void SaveAll();
    std::vector<std::string> GetPaths() const;
    bool HasChangeOlderThan(uint32_t ageMs);  // that is not saved

private:
    std::string GetPath(int number) const;

    const std::string firstPath_;
    std::map<int, CVirtualPreset_file> files_;
};

}  // namespace farview
