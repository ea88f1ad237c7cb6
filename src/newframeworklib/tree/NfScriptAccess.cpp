#include "newframeworklib/tree/NfScriptAccess.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <optional>

#include "newframeworklib/params/NfParameterKinds.h"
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

bool NfSetByOrder(CNfParameter& parameter, CNfParameterCallback* sender, const std::string& value, int setFlags) {
    const bool isOn = parameter.controlType == nftoggle && parameter.GetValue() != 0;
    return parameter.SetValueText(sender, IsPasswordParameter(parameter) ? platform::TextInWindows1252(value) : value,
                                  setFlags | (isOn ? NF_FORCE : 0));
}

NfOrderResult NfSetByScript(CNfParameter& parameter, const std::string& value, bool isDirect) {
    if (parameter.controlType == nfcommand) {
        parameter.TriggerCommand(nullptr, value.c_str());
        return NfOrderResult::Done;
    }
    if (IsReadOut(parameter) || (parameter.controlType == nftext && !isDirect)) return NfOrderResult::ReadOnly;
    if (!parameter.Accepts(value)) return NfOrderResult::NoSuchValue;
    NfSetByOrder(parameter, nullptr, value, NF_UNATTENDED);
    return NfOrderResult::Done;
}

NfOrderResult NfStepByScript(CNfParameter& parameter, char operation, const std::string& value, NfLimit limit) {
    const bool isToggle = parameter.controlType == nftoggle, isPlain = IsPlainNumber(value);
    if (IsReadOut(parameter) || (parameter.controlType != nfslider && !isToggle)) return NfOrderResult::ReadOnly;
    std::optional<int64_t> number;
    if (limit == NfLimit::Value && (operation == '<' || operation == '>')) {
        number = parameter.RawFromTypedText(value);
        // Of some sliders the shown value falls while the raw one rises.
        if (!isPlain && parameter.minValue > parameter.maxValue) operation = operation == '<' ? '>' : '<';
    } else if (isPlain) {
        number = std::clamp<int64_t>(std::strtoll(value.c_str(), nullptr, 10), INT32_MIN, INT32_MAX);
    }
    if (!number) return NfOrderResult::NoSuchValue;
    const int64_t present = parameter.GetValue();
    const int64_t result = operation == '+'   ? present + *number
                           : operation == '-' ? present - *number
                           : operation == '<' ? std::max(present, *number)
                                              : std::min(present, *number);
    const int64_t raw = isToggle ? result % 2 : std::clamp<int64_t>(result, INT32_MIN, INT32_MAX);
    parameter.SetValue(nullptr, static_cast<int32_t>(raw), NF_UNATTENDED);
    return NfOrderResult::Done;
}

NfOrderResult NfSetOrLoadByScript(CNfObjectServer& tree, CNfParameter& parameter, const std::string& value) {
    if (!EqualNoCase(parameter.key, "presetname")) return NfSetByScript(parameter, value);
    CNfCoreDescriptor* const core = tree.FindCoreDescriptor(parameter.instance, parameter.core);
    return core && core->LoadPreset(value) ? NfOrderResult::Done : NfOrderResult::NoSuchPreset;
}
