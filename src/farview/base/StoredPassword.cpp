#include "farview/base/StoredPassword.h"

#include "platform/system/Secrets.h"

namespace farview {

std::string ProtectPassword(const std::string& password) {
    return password.empty() ? "" : platform::ProtectText(password).value_or("");
}

std::optional<std::string> ReadStoredPassword(const std::string& stored) {
    return platform::IsProtectedText(stored) ? platform::UnprotectText(stored) : stored;
}

}  // namespace farview
