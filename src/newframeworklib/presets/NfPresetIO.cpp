#include "newframeworklib/presets/NfPresetIO.h"

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"

bool CNfPresetIO::Write(CVirtualPreset_file& file, const char* section, const CNfParameterList& list) {
    CVirtualPreset_section* const out = file.FindOrAddSection(section);
    for (const CNfParameter* const parameter : list) {
        if (parameter->Has(NfFlag::NoSave) || parameter->dataType == nfnodata) continue;
        CVirtualPreset_item* const item = out->FindOrAddItem(parameter->key.c_str());
        if (const std::optional<std::string> waiting = parameter->GetWaitingPreset()) {
            CVirtualPreset_item::SetValue(item, *waiting);
        } else {
            NfSaveValue(item, *parameter);
        }
    }
    return out->GetItemCount() > 0;
}

bool CNfPresetIO::Read(CVirtualPreset_file& file, const char* section, CNfParameterList& list,
                       CNfParameterCallback* sender) {
    CVirtualPreset_section* const in = file.FindSection(section);
    if (!in) return false;
    for (CNfParameter* const parameter : list) {
        if (parameter->Has(NfFlag::NoLoad) || parameter->dataType == nfnodata) continue;
        const std::optional<std::string> text = NfLoadValue(in->FindItem(parameter->key.c_str()), *parameter);
        // Music that stands in is on, but by no setting. A client must tell the engine when the preset wants it on.
        const bool isNoSetting = parameter->Has(NfFlag::NoSave) && parameter->Has(NfFlag::KeepWithSettings);
        const int setFlags = NF_PRESET | NF_KEEP_OLD | NF_CLEAR_MODIFIED | (isNoSetting ? NF_FORCE : 0);
        parameter->SetFromFile(sender, text, setFlags);
    }
    return true;
}
