#pragma once

#include <string>
#include <vector>

#include "platform/idle/DnsText.h"

// Idle. Looks up the TXT records of a name. It waits for the name server, so it is not for a thread that must answer.
class CGetDnsTextRecord {
public:
    // The strings of all records, in their order; none after a failure.
    [[nodiscard]] bool Query(const std::string& name, std::vector<std::string>& strings) {
        strings.clear();
        lastStatus_ = platform::QueryDnsText(name, strings);
        if (lastStatus_ != platform::kDnsOk) strings.clear();
        return lastStatus_ == platform::kDnsOk;
    }
    platform::DnsStatus GetLastStatus() const { return lastStatus_; }

private:
    platform::DnsStatus lastStatus_ = platform::kDnsOk;
};
