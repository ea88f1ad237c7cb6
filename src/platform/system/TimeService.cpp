#include "platform/system/TimeService.h"

#include "platform/files/File.h"

namespace platform {
namespace {

constexpr TimeService kTimeServices[] = {
    {"/usr/sbin/chronyd", "chrony.service", "/etc/chrony/sources.d/", "corvex.sources", "", "server ", " iburst\n"},
    {"/lib/systemd/systemd-timesyncd", "systemd-timesyncd.service", "/etc/systemd/timesyncd.conf.d/", "corvex.conf",
     "[Time]\nNTP=\n", "NTP=", "\n"},
};

}  // namespace

const TimeService* FindTimeService(const std::string& root) {
    for (const TimeService& service : kTimeServices) {
        if (FileExists(root + service.program)) return &service;
    }
    return nullptr;
}

bool IsTimeServerName(std::string_view text) {
    constexpr size_t kLongestName = 253;
    constexpr std::string_view kAllowed = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789.-:";
    return !text.empty() && text.size() <= kLongestName && text.front() != '-' &&
           text.find_first_not_of(kAllowed) == text.npos;
}

}  // namespace platform
