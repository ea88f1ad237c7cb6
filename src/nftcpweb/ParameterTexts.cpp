#include "nftcpweb/ParameterTexts.h"

#include "newframeworklib/params/NfParameterKinds.h"

std::string GetWebValueText(const CNfParameter& parameter, WhichValue which) {
    if (parameter.IsProtected()) return {};
    const std::string text = which == WhichValue::Backup ? parameter.GetStoredValueText() : parameter.GetValueText();
    return IsPasswordParameter(parameter) ? std::string(text.size(), '*') : text;
}

CStringAbbr GetWebTitleWithValue(const CNfParameter& parameter, WhichValue which) {
    CStringAbbr text;
    if (IsPasswordParameter(parameter)) {
        parameter.GetTitleWithoutValue(text);
        text.AppendToAll(": " + GetWebValueText(parameter, which));
    } else {
        parameter.GetTitleWithValue(text, static_cast<int>(which));
    }
    return text;
}
