#include "nfprocbase/NfPbProcess.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/system/settings/OptionTexts.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfprocbase/NfProcBaseInitStruct.h"

std::string CNfPbProcess::GetConfigOptionsPath() const {
    return GetFilePath(setup->optionsFileName);
}

std::string CNfPbProcess::GetConfigOptionsSection() const {
    return setup->instanceTitle.GetShortest() + ": Settings";
}

std::string CNfPbProcess::GetVolatileRegistryKey() const {
    return "SOFTWARE\\NfVolatile\\" + MakeSafeFileName(setup->productName.GetIdentifier()) + "_" + GetLockName();
}

std::string CNfPbProcess::GetLockName() const {
    const std::string given = GetOptionString(commandLine, "lock_name");
    return given.empty() ? uniqueName : given;
}

void PlaceGroup(CNfBuilder& tree, const CNfPbGroupPlacement& placement, const CStringAbbr& title, const char* key) {
    if (placement.keepTitle) return;
    if (placement.useSubGroup) {
        tree.SetSectionTitle(title, key);
        tree.MarkNextParameter();
    } else {
        tree.SetGroupTitle(title, key);
    }
}
