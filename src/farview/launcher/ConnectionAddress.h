#pragma once

#include <optional>
#include <string>
#include <vector>

#include "farview/launcher/ConnectionItem.h"
#include "nftcp/client/NfTcpConnectInfo.h"

namespace farview {

// How the link is to be made for a saved connection, and the lines that tell the operator so.
struct ConnectionPlan {
    std::optional<CNfTcpConnectInfo> info;  // none for an unusable address, which the lines then explain
    std::vector<std::string> lines;
};

ConnectionPlan PlanConnection(const CConnectionItem& item);

}  // namespace farview
