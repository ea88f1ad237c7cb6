#pragma once

#include <memory>
#include <vector>

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/settings/NfAutoSavingParameter.h"

class CVirtualPreset_SectionContainer;

namespace nfgui {

struct MenuSettingRow {
    const char* key;
    const char* settingsKey;
    const char* title;
    int min, max, initial;
    int control = nfslider;
};

// The settings of the menu window itself, which "Menu Options" offers. Every change goes into the settings file.
class CMenuSettings {
public:
    explicit CMenuSettings(CVirtualPreset_SectionContainer& file) : file_(file) {}

    CNfParameter& Add(const char* section, const MenuSettingRow& row);  // with the stored value, where there is one
    CNfParameterList GetList() const;

private:
    CVirtualPreset_SectionContainer& file_;
    std::vector<std::unique_ptr<CNfAutoSavingParameter>> parameters_;
};

}  // namespace nfgui
