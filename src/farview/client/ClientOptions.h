#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "desktop/Desktop.h"
#include "nfguipages/base/VoDivWindowParams.h"
#include "nftcp/client/NfTcpConnectInfo.h"

// What the command line means to the direct client.
namespace farview {

bool IsFrontPanel(std::string_view options);  // the appliance's own; "fake_fp" only behaves like one

CNfTcpConnectInfo ReadConnectInfo(std::string_view options, const std::string& password);

// How long it goes on trying to connect before it asks the operator. None: for ever, and also after a lost link.
std::optional<int> ReadRetrySeconds(std::string_view options);

std::optional<platform::DisplayMode> ReadDisplayMode(std::string_view options);

// Needs the desktop, for the size of a window that has none stored.
nfgui::CVoDivWindowParams ReadWindowParams(std::string_view options);

}  // namespace farview
