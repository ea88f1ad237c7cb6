#pragma once

#include <optional>
#include <string>

// The USB-to-UART bridges (10C4:EA60) through which back-panel cards are attached. A bridge is known by its place on
// the bus ("1-4.2"), which stays when its serial device has vanished. `root` is that of the file tree, for tests.
namespace platform {

// The one behind this serial device; none for any other kind of port.
std::optional<std::string> FindUsbBridge(const std::string& device, const std::string& root = "");

// Takes it off the bus and lets it in again. For the administrator; refuses every other device.
[[nodiscard]] bool ReplugUsbBridge(const std::string& place, const std::string& root = "");

}  // namespace platform
