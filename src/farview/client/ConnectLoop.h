#pragma once

#include <optional>

class CNfTcpClient;
struct CNfTcpConnectInfo;

namespace farview {

// Connects, or waits for the engine's call, while the GUI loop is served. It tries again every second; once
// `retrySeconds` are over it asks the operator first, or with `mayAsk` off gives up. False too when the program quits.
[[nodiscard]] bool ConnectWithRetries(CNfTcpClient& client, const CNfTcpConnectInfo& info,
                                      std::optional<int> retrySeconds, bool mayAsk);

}  // namespace farview
