#pragma once

#include <optional>
#include <string>

// Passwords in settings, encrypted with this user's key.
namespace farview {

// Empty when there is no key: a password is rather forgotten than stored in the clear.
std::string ProtectPassword(const std::string& password);

// A clear one of an older version is taken as it is. None for one that another user or computer has stored.
std::optional<std::string> ReadStoredPassword(const std::string& stored);

}  // namespace farview
