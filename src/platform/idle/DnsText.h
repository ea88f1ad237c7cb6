#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <vector>

namespace platform {

// The numbers by which logs know the outcome of a query.
enum DnsStatus : int {
    kDnsOk = 0,
    kDnsServerFailure = 9002,
    kDnsNoSuchName = 9003,
    kDnsNoRecords = 9501,
    kDnsBadAnswer = 9502,
};

// Idle. Asks the system's name servers for the TXT records of a name, and waits for them. Appends every string of every
// record.
DnsStatus QueryDnsText(const std::string& name, std::vector<std::string>& strings);
DnsStatus ReadDnsTextAnswer(std::span<const uint8_t> answer, std::vector<std::string>& strings);

}  // namespace platform
