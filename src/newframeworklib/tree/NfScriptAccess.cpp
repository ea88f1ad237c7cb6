#include "newframeworklib/tree/NfScriptAccess.h"

#include "newframeworklib/params/NfParameterKinds.h"
#include "newframeworklib/texts/TypedTexts.h"
#include "newframeworklib/tree/NfCoreDescriptor.h"
#include "newframeworklib/tree/NfObjectServer.h"
#include "nfcommonlib/text/StringHelpers.h"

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
    parameter.SetValueText(nullptr, value, NF_UNATTENDED);
    return NfOrderResult::Done;
}

NfOrderResult NfSetOrLoadByScript(CNfObjectServer& tree, CNfParameter& parameter, const std::string& value) {
    if (!EqualNoCase(parameter.key, "presetname")) return NfSetByScript(parameter, value);
    CNfCoreDescriptor* const core = tree.FindCoreDescriptor(parameter.instance, parameter.core);
    return core && core->LoadPreset(value) ? NfOrderResult::Done : NfOrderResult::NoSuchPreset;
}
