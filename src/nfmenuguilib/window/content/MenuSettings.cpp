#include "nfmenuguilib/window/content/MenuSettings.h"

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"

namespace nfgui {

CNfParameter& CMenuSettings::Add(const char* section, const MenuSettingRow& row) {
    const int initial = std::clamp(row.initial, row.min, row.max);
    CNfAutoSavingParameter& parameter = *parameters_.emplace_back(std::make_unique<CNfAutoSavingParameter>(nullptr));
    parameter.key = row.key;
    parameter.title = MakeTitle(row.title);
    parameter.controlType = row.control;
    parameter.SetRange(row.min, row.max, initial);
    parameter.Finalize();
    parameter.BindToItem(file_.FindOrAddSection(section)->FindOrAddItemWith(row.settingsKey, initial));
    return parameter;
}

CNfParameterList CMenuSettings::GetList() const {
    CNfParameterList list;
    for (const auto& parameter : parameters_) list.Add(parameter.get());
    return list;
}

}  // namespace nfgui
