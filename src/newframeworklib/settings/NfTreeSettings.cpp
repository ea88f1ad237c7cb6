#include "newframeworklib/settings/NfTreeSettings.h"

#include "newframeworklib/groups/NfProxyParameter.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"

namespace {

bool IsKept(const CNfParameter& parameter, NfFlag without) {
    if (parameter.dataType == nfnodata || parameter.controlType == nfcommand || parameter.controlType == nfcoupler) {
        return false;
    }
    if (parameter.GetLinkMaster() || dynamic_cast<const CNfProxyParameter*>(&parameter)) return false;
    return !parameter.Has(without) || parameter.Has(NfFlag::KeepWithSettings);
}

CVirtualPreset_item* Find(CVirtualPreset_SectionContainer* file, const std::string& section, const std::string& key) {
    CVirtualPreset_section* const found = file ? file->FindSection(section.c_str()) : nullptr;
    return found ? found->FindItem(key.c_str()) : nullptr;
}

}  // namespace

bool CNfTreeSettings::IsSaved(const CNfParameter& parameter) {
    return IsKept(parameter, NfFlag::NoSave);
}
bool CNfTreeSettings::IsLoaded(const CNfParameter& parameter) {
    return IsKept(parameter, NfFlag::NoLoad);
}

std::optional<std::string> CNfTreeSettings::Load(const std::string& section, const CNfParameter& parameter) const {
    const CVirtualPreset_item* const item = Find(second_, section, parameter.key);
    return NfLoadValue(item ? item : Find(root_, section, parameter.key), parameter);
}

void CNfTreeSettings::Save(const std::string& section, const CNfParameter& parameter,
                           const std::string& hiddenText) const {
    CVirtualPreset_item* item = Find(second_, section, parameter.key);
    if (!item && root_) item = root_->FindOrAddSection(section.c_str())->FindOrAddItem(parameter.key.c_str());
    hiddenText.empty() ? NfSaveValue(item, parameter) : CVirtualPreset_item::SetValue(item, hiddenText);
}
