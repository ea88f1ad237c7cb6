#pragma once

#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "platform/net/Socket.h"
#include "quayserve/FtpVfs.h"

namespace quayserve {

struct CQuayserveConfig {
    // Directives, for when there is no file:
    //     BindPort 7321
    //     <User "studio">
    //     Password "secret"
    //     Mount /music "d:/music"
    //     Allow / Read List
    //     </User>
    std::vector<std::string> lines;
    uint64_t affinityMask = 0;
    int priority = 0;
    uint32_t pollMs = 250;  // a stop is noticed after this at the latest
    std::string banner = "WIN32 Type: L8 Version: Quayserve 1.0";
    std::string helpAddress = "the manual";
    std::string greeting = "Proceed with login.";
    std::string configFileName = "Quayserve.conf";  // beside the program; empty: the lines count
    std::string logFileName = "Quayserve.log";      // beside the program; empty: none
    bool checksWhitelist = false;
    std::string denialText = "Access Denied";
    uint64_t minimumFreeMiB = 100;  // uploads leave this much of the disk
};

struct CFtpUser {
    std::string password;
    CFtpMountNode mounts;
    CFtpPermNode permissions;
};

// Names are case-sensitive.
class CFtpUserTable {
public:
    CFtpUser* AddUser(const std::string& name);  // null when it exists
    // Null for a wrong name or password. A user without a password cannot log in.
    const CFtpUser* CheckPassword(const std::string& name, const std::string& password) const;

private:
    std::map<std::string, CFtpUser> users_;
};

// What the directives say.
struct FtpSettings {
    static constexpr int kNoLimit = -1;

    platform::NetAddress bindAddress{.port = 21};
    int firstPassivePort = 0, lastPassivePort = 0;  // 0: the system chooses
    int maxLogins = 20;
    int commandTimeoutSeconds = 300;
    int connectTimeoutSeconds = 15;
    bool looksUpHosts = true;
    CFtpUserTable users;
};

inline constexpr size_t kMaxLineLength = 511;  // of directives and commands
inline constexpr size_t kMaxNameLength = 31;   // of users and passwords

inline std::string Quoted(const std::string& text) {
    return '"' + text + '"';
}

using FtpLogFunction = std::function<void(const std::string&)>;

// None after an error, which has been logged with its line number.
std::optional<FtpSettings> ParseDirectives(const std::vector<std::string>& lines, const FtpLogFunction& log);
std::vector<std::string> SplitDirectiveArgs(std::string_view line);
std::string QuoteDirectiveArg(std::string_view text);  // any text as one argument

enum class AddressClass { Lan = 1, Wan, Loopback };
AddressClass ClassifyAddress(uint32_t ip);

}  // namespace quayserve
