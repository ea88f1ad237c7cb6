#include "nftcpweb/ParameterTexts.h"

#include "newframeworklib/params/NfParameterKinds.h"

std::string GetWebValueText(const CNfParameter& parameter, WhichValue which) {
    const std::string text = which == WhichValue::Backup ? parameter.GetPublishedStoredText(kNfNoLogin)
                                                         : parameter.GetPublishedText(kNfNoLogin);
    if (text.empty() || !IsPasswordParameter(parameter)) return text;
    return std::string(parameter.GetValueText().size(), '*');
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
