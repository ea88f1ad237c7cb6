#pragma once

#include <optional>
#include <string>

// Passwords in settings, encrypted with this user's key.
namespace farview {

// Replaces what the settings have. A password that cannot be read here stays when nothing is typed in its place. False
// when there is no key to encrypt the new one with: then what was there stays, whatever it is.
[[nodiscard]] bool StorePassword(std::string& stored, const std::string& password);

// A clear one of an older version is taken as it is. None for one that another user or computer has stored.
std::optional<std::string> ReadStoredPassword(const std::string& stored);

// For the operator, when the first of these has failed.
std::string DescribeMissingKey();

}  // namespace farview
