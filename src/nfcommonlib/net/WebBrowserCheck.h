#pragma once

#include <cstdint>
#include <span>
#include <string_view>

// Any web page can make the browser of somebody whom we trust connect to our ports, and post there what the page likes.
// It cannot keep the browser from beginning as browsers do. So every TCP server that speaks another protocol asks this
// about the first bytes of a connection, and closes it unheard when they are an HTTP request or the greeting of TLS.
[[nodiscard]] bool IsWebBrowser(std::string_view firstBytes);
[[nodiscard]] inline bool IsWebBrowser(std::span<const uint8_t> firstBytes) {
    return IsWebBrowser(std::string_view(reinterpret_cast<const char*>(firstBytes.data()), firstBytes.size()));
}
