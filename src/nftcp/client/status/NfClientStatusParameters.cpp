#include "nftcp/client/status/NfClientStatusParameters.h"

#include "newframeworklib/params/NfParameter.h"
#include "newframeworklib/tree/NfObjectServer.h"

void CNfClientStatusParameters::Setup(CNfObjectServer& tree) {
    parameters_.Clear();
    for (CNfParameter* const parameter : *tree.GetLocalParameterList()) {
        if (parameter->GetOwner() != &tree) continue;  // the preset filters of the cores
        parameter->groupTitle = MakeTitle("TCP Link Status|TCP Link\nStatus|TCP Link|TCP\nLink|TCP", "tcp_link_status");
        parameters_.Add(parameter);
    }
}
