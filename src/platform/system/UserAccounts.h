#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace platform {

struct UserAccount {
    std::string name;
    uint32_t userId = 0;
    uint32_t groupId = 0;
};

// The account when the password is right and the account may be used; wrong ones cost a moment. Needs the rules for
// the service "corvex" in /etc/pam.d; without them the system's own for other services hold.
std::optional<UserAccount> CheckLogin(const std::string& name, const std::string& password);

std::string CurrentUserName();  // of this process; empty when unknown
bool IsAdministrator();         // this process has all rights
bool IsUserInAdminGroup();      // its user can get them

// Rules from another folder, for tests.
void SetLoginRulesFolder(const std::string& folder);

}  // namespace platform
