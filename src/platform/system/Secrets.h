#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace platform {

// Fills the buffer with random bytes fit for keys.
void RandomBytes(std::span<uint8_t> buffer);

// Overwrites a secret so that the compiler cannot leave it out.
void WipeMemory(std::span<uint8_t> buffer);

// Encrypts with the key of this installation (a file that only its user can read, made at first use), so that stored
// passwords are worth nothing elsewhere. The result is printable text with a mark that IsProtectedText knows.
std::optional<std::string> ProtectText(std::string_view secret);
std::optional<std::string> UnprotectText(std::string_view stored);  // none when damaged or from another installation
bool IsProtectedText(std::string_view stored);
std::string InstallationKeyPath();  // for messages

}  // namespace platform
