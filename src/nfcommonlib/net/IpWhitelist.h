#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>
#include <vector>

#include "nfcommonlib/net/AddressTexts.h"
#include "nfcommonlib/threads/SimpleMutex.h"

// The IPv4 addresses from which a server accepts clients, in host order. Any thread may ask and change it.
class CIpWhitelist {
public:
    CIpWhitelist() = default;
    CIpWhitelist(const CIpWhitelist& other) { Assign(other); }
    CIpWhitelist& operator=(const CIpWhitelist&) = delete;

    // 127.0.0.1 is always allowed.
    bool IsAllowed(uint32_t address) const;

    void Assign(const CIpWhitelist& other);  // its entries
    void SetEntries(std::vector<IpAddressAndMask> entries);
    std::vector<IpAddressAndMask> GetEntries() const;

    // --- Idle: no program switches these on ---
    // While set, every list of the process allows every address.
    static void SetAllowAll(bool allow);
    static bool IsAllowAll();
    // The answer for a list that holds nothing which can match; refused unless set.
    void SetAllowWhenEmpty(bool allow) { allowWhenEmpty_ = allow; }

private:
    mutable CSimpleMutex mutex_{"CIpWhitelist::ip_whitelist_mutex"};
    std::vector<IpAddressAndMask> entries_;
    std::atomic<bool> allowWhenEmpty_{false};
};

// A text that names no address gives an entry that matches nothing.
IpAddressAndMask IpWhitelistEntryFromText(std::string_view text);

// The one that all servers without a list of their own ask.
CIpWhitelist& GetIpWhitelist();
