#include "platform/system/UserAccounts.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <string_view>
#include <vector>

#include <grp.h>
#include <pwd.h>
#include <security/pam_appl.h>
#include <unistd.h>

#include "platform/text/ErrorNumbers.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

constexpr char kServiceName[] = "corvex";
constexpr size_t kAccountBufferBytes = 16384;

std::string loginRulesFolder;

// Hands the password to whatever asks for something hidden. The answers are the library's, which frees them.
int Answer(int count, const pam_message** questions, pam_response** answers, void* password) {
    if (count <= 0 || count > PAM_MAX_NUM_MSG) return PAM_CONV_ERR;
    auto* out = static_cast<pam_response*>(std::calloc(static_cast<size_t>(count), sizeof(pam_response)));
    if (!out) return PAM_BUF_ERR;
    for (int i = 0; i < count; ++i) {
        const bool isPassword = questions[i]->msg_style == PAM_PROMPT_ECHO_OFF;
        if (isPassword) out[i].resp = strdup(static_cast<const char*>(password));
    }
    *answers = out;
    return PAM_SUCCESS;
}

bool IsPasswordRight(const std::string& name, std::string password) {
    const pam_conv conversation = {Answer, password.data()};
    pam_handle_t* session = nullptr;
    const char* folder = loginRulesFolder.empty() ? nullptr : loginRulesFolder.c_str();
    if (pam_start_confdir(kServiceName, name.c_str(), &conversation, folder, &session) != PAM_SUCCESS) return false;
    int result = pam_authenticate(session, PAM_SILENT | PAM_DISALLOW_NULL_AUTHTOK);
    if (result == PAM_SUCCESS) result = pam_acct_mgmt(session, PAM_SILENT);
    pam_end(session, result);
    explicit_bzero(password.data(), password.size());
    return result == PAM_SUCCESS;
}

template <class Lookup>
std::optional<UserAccount> ReadAccount(Lookup lookup) {
    std::vector<char> buffer(kAccountBufferBytes);
    passwd entry = {};
    passwd* found = nullptr;
    if (lookup(&entry, buffer, &found) != 0 || !found) return {};
    return UserAccount{entry.pw_name, entry.pw_uid, entry.pw_gid};
}

std::optional<UserAccount> ReadOwnAccount() {
    return ReadAccount([](passwd* entry, std::vector<char>& buffer, passwd** found) {
        return getpwuid_r(getuid(), entry, buffer.data(), buffer.size(), found);
    });
}

}  // namespace

std::optional<UserAccount> CheckLogin(const std::string& name, const std::string& password) {
    const std::string native = Utf8FromText(name);
    auto account = ReadAccount([&](passwd* entry, std::vector<char>& buffer, passwd** found) {
        return getpwnam_r(native.c_str(), entry, buffer.data(), buffer.size(), found);
    });
    // The check runs for unknown names too, so that both take the same time.
    if (IsPasswordRight(native, Utf8FromText(password)) && account) return account;
    SetLastError(kErrorLogonFailure);
    return {};
}

bool IsAdministrator() {
    return geteuid() == 0;
}

std::string CurrentUserName() {
    const auto account = ReadOwnAccount();
    return account ? account->name : "";
}

bool IsUserInAdminGroup() {
    if (getuid() == 0) return true;
    const auto account = ReadOwnAccount();
    if (!account) return false;
    std::array<gid_t, 256> groups;
    int count = groups.size();
    if (getgrouplist(account->name.c_str(), account->groupId, groups.data(), &count) < 0) return false;
    constexpr std::array<std::string_view, 2> kAdminGroups = {"sudo", "wheel"};
    return std::any_of(groups.begin(), groups.begin() + count, [&](gid_t id) {
        std::vector<char> buffer(kAccountBufferBytes);
        group entry = {};
        group* found = nullptr;
        getgrgid_r(id, &entry, buffer.data(), buffer.size(), &found);
        return found && std::find(kAdminGroups.begin(), kAdminGroups.end(), entry.gr_name) != kAdminGroups.end();
    });
}

void SetLoginRulesFolder(const std::string& folder) {
    loginRulesFolder = Utf8FromText(folder);
}

}  // namespace platform
