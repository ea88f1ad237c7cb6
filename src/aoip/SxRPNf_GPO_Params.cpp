#include "aoip/SxRPNf_GPO_Params.h"

#include "aoip/channels/base/ChannelPage.h"
#include "nfcommonlib/text/StringHelpers.h"

namespace aoip {

void CSxRPNf_GPO_Params::Create(int index) {
    constexpr int kLongestText = 63;
    title_ = NfMakeParameter(LabelRow("sxrp_gpo{n}_title", "sxrp_gpo_srca", "GPI {n}"), this, index);
    name_ = NfMakeParameter(TextRow("sxrp_gpo{n}_name", "Name", kLongestText, "sxrp_gpo_name"), this, index);
    name_->SetQuiet(FormatString("GPI %i", index + 1));
    sourceAddress_ =
        NfMakeParameter(TextRow("sxrp_gpo{n}_srca", "IP/Port", kLongestText, "sxrp_gpo_srca"), this, index);
    sourceAddress_->userMask = 0;  // it makes the engine call another machine
}

}  // namespace aoip
