#pragma once

#include <string>
#include <string_view>

namespace platform {

// A service that sets the clock by NTP, and the file of our own through which it learns of servers. Its own
// configuration is never touched.
struct TimeService {
    const char *program, *unit;
    const char *dropInFolder, *dropInName;
    const char *header, *beforeServer, *afterServer;
};

// LastError after SetLocalTime, when the clock is a running time service's to set.
inline constexpr int kErrorTimeServiceRunning = 1056;

// The one that is installed below this root folder (empty: the real one); null when there is none.
const TimeService* FindTimeService(const std::string& root);

// A host name or an address, and nothing that a configuration file or a command line could take for more.
bool IsTimeServerName(std::string_view text);

}  // namespace platform
