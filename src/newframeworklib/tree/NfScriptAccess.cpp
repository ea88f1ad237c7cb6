#include "newframeworklib/tree/NfScriptAccess.h"

#include <algorithm>

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/presets/NfPresetManager.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/text/TextCodec.h"

namespace {

bool NeedsProof(const CNfParameter& parameter) {
    return NfIsForAdministratorAlone(parameter) || IsPasswordParameter(parameter);
}

}  // namespace

CNfParameter* NfFindForScript(CNfObjectServer& tree, const std::string& name, NfCaller caller) {
    CNfParameter* const found = tree.FindParameterBySecondKey(name.c_str());
    if (!found || !IsOpenToScripts(*found)) return nullptr;
    return NeedsProof(*found) && caller != NfCaller::Proven ? nullptr : found;
}

bool NfOpensMachine(const CNfParameter& parameter) {
    return NeedsProof(parameter) || parameter.GetTopMaster()->isValidText == IsPortText;
}

NfOrderResult NfSetByScript(CNfParameter& parameter, const std::string& value, bool isDirect) {
    if (parameter.controlType == nfcommand) {
        parameter.TriggerCommand(nullptr, value.c_str());
        return NfOrderResult::Done;
    }
    if (IsReadOut(parameter) || (parameter.controlType == nftext && !isDirect)) return NfOrderResult::ReadOnly;
    if (!parameter.Accepts(value)) return NfOrderResult::NoSuchValue;
    const std::string text = IsPasswordParameter(parameter) ? platform::TextAsTyped(value)
                             : parameter.HoldsText()        ? platform::SettingFromText(value)
                                                            : value;
    parameter.SetValueText(nullptr, text, NF_UNATTENDED);
    return NfOrderResult::Done;
}

NfOrderResult NfSetOrLoadByScript(CNfObjectServer& tree, CNfParameter& parameter, const std::string& value) {
    if (!EqualNoCase(parameter.key, "presetname")) return NfSetByScript(parameter, value);
    CNfCoreDescriptor* const core = tree.FindCoreDescriptor(parameter.instance, parameter.core);
    return core && NfLoadByScript(*core, value) ? NfOrderResult::Done : NfOrderResult::NoSuchPreset;
}

bool NfLoadByScript(CNfCoreDescriptor& core, const std::string& name) {
    const std::vector<CNfPresetEntry> presets = core.GetPresetList();
    for (const std::string& spelling : {name, platform::Utf8FromText(name), platform::TextAsTyped(name)}) {
        const auto hasName = [&](const CNfPresetEntry& preset) { return EqualNoCase(preset.name, spelling); };
        if (std::ranges::any_of(presets, hasName)) return core.LoadPreset(spelling);
    }
    return core.LoadPreset(name);  // which takes "Regie" for "R\u00E9gie"
}
