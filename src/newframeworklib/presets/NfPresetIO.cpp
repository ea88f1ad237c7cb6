#include "newframeworklib/presets/NfPresetIO.h"

#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/settings/NfSavedValue.h"
#include "newframeworklib/settings/VirtualPreset.h"

bool CNfPresetIO::Write(CVirtualPreset_file& file, const char* section, const CNfParameterList& list) {
    CVirtualPreset_section* const out = file.FindOrAddSection(section);
    for (const CNfParameter* const parameter : list) {
        if (parameter->Has(NfFlag::NoSave) || parameter->dataType == nfnodata) continue;
        NfSaveValue(out->FindOrAddItem(parameter->key.c_str()), *parameter);
    }
    return out->GetItemCount() > 0;
}

bool CNfPresetIO::Read(CVirtualPreset_file& file, const char* section, CNfParameterList& list,
                       CNfParameterCallback* sender) {
    CVirtualPreset_section* const in = file.FindSection(section);
    if (!in) return false;
    for (CNfParameter* const parameter : list) {
        if (parameter->Has(NfFlag::NoLoad) || parameter->dataType == nfnodata) continue;
        parameter->SetFromFile(sender, NfLoadValue(in->FindItem(parameter->key.c_str()), *parameter),
                               NF_KEEP_OLD | NF_CLEAR_MODIFIED);
    }
    return true;
}
