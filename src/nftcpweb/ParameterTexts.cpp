#include "nftcpweb/ParameterTexts.h"

#include "newframeworklib/params/NfParameterKinds.h"
#include "nfcommonlib/net/MaskLogins.h"

std::string GetWebValueText(const CNfParameter& parameter, WebLogins logins, WhichValue which) {
    const std::string text = which == WhichValue::Backup ? parameter.GetPublishedStoredText(kNfNoLogin)
                                                         : parameter.GetPublishedText(kNfNoLogin);
    const NfSecret secret = NfGetSecret(parameter);
    if (secret == NfSecret::Login && logins == WebLogins::Masked) return MaskLogins(text);
    if (text.empty() || secret != NfSecret::Password) return text;
    return std::string(parameter.GetValueText().size(), '*');
}

CStringAbbr GetWebTitleWithValue(const CNfParameter& parameter, WebLogins logins, WhichValue which) {
    CStringAbbr text;
    const NfSecret secret = NfGetSecret(parameter);
    if (secret == NfSecret::Password || (secret == NfSecret::Login && logins == WebLogins::Masked)) {
        parameter.GetTitleWithoutValue(text);
        text.AppendToAll(": " + GetWebValueText(parameter, logins, which));
    } else {
        parameter.GetTitleWithValue(text, static_cast<int>(which));
    }
    return text;
}
