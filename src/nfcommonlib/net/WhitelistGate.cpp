#include "nfcommonlib/net/WhitelistGate.h"

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/net/IpWhitelist.h"

bool CWhitelistGate::Admit(uint32_t address) {
    if (GetIpWhitelist().IsAllowed(address)) return true;
    refusals_.Warn("%s: %s refused. For access, add it to the HTTP Access IP whitelist (http_whitelist_0 ...)",
                   inputName_.c_str(), FormatIpAddress(address).c_str());
    return false;
}
