#include "nfguipages/base/WindowAccess.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nftcp/client/NfTcpClient.h"

namespace nfgui {

bool MayAccess(const CVoDivWindowParams& window, const CNfParameter& parameter) {
    return parameter.MatchesLevelMask(window.accessMask) && parameter.MayChange(window.accessLevel);
}

bool BelongsHere(const CVoDivWindowParams& window, const CNfParameter& parameter) {
    if (parameter.Has(window.IsAnyFrontPanel() ? NfFlag::NotOnFrontPanel : NfFlag::FrontPanelOnly)) return false;
    return !parameter.Has(NfFlag::SameHostOnly) || !window.client->IsRemoteHost();
}

}  // namespace nfgui
