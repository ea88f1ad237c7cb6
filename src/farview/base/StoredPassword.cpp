#include "farview/base/StoredPassword.h"

#include "platform/system/Secrets.h"

namespace farview {

bool StorePassword(std::string& stored, const std::string& password) {
    if (password.empty()) {
        if (ReadStoredPassword(stored)) stored.clear();
        return true;
    }
    const std::optional<std::string> text = platform::ProtectText(password);
    if (text) stored = *text;
    return text.has_value();
}

std::optional<std::string> ReadStoredPassword(const std::string& stored) {
    return platform::IsProtectedText(stored) ? platform::UnprotectText(stored) : stored;
}

std::string DescribeMissingKey() {
    return "Passwords cannot be saved, since their key cannot be read:\n" + platform::InstallationKeyPath();
}

}  // namespace farview
