#include "nfcommonlib/net/IpWhitelist.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

constexpr IpAddressAndMask kNoEntry = {0, 0xFFFFFFFF};

std::atomic<bool> allowAll{false};

bool IsRealEntry(const IpAddressAndMask& entry) {
    return entry.address != 0;
}

}  // namespace

bool CIpWhitelist::IsAllowed(uint32_t address) const {
    if (address == kLocalhost || allowAll) return true;
    const std::vector<IpAddressAndMask> entries = GetEntries();
    const auto matches = [address](const IpAddressAndMask& entry) {
        return IsRealEntry(entry) && (entry.address & entry.mask) == (address & entry.mask);
    };
    if (std::any_of(entries.begin(), entries.end(), matches)) return true;
    return allowWhenEmpty_ && std::none_of(entries.begin(), entries.end(), IsRealEntry);
}

void CIpWhitelist::Assign(const CIpWhitelist& other) {
    SetEntries(other.GetEntries());
}

void CIpWhitelist::SetEntries(std::vector<IpAddressAndMask> entries) {
    const CGrabSimpleMutex guard(&mutex_, "SetEntries");
    entries_ = std::move(entries);
}

std::vector<IpAddressAndMask> CIpWhitelist::GetEntries() const {
    const CGrabSimpleMutex guard(&mutex_, "GetEntries");
    return entries_;
}

void CIpWhitelist::SetAllowAll(bool allow) {
    allowAll = allow;
}

bool CIpWhitelist::IsAllowAll() {
    return allowAll;
}

IpAddressAndMask IpWhitelistEntryFromText(std::string_view text) {
    const IpAddressAndMask entry = ParseIpMaskText(text);
    return entry.address != 0 && entry.mask != 0 ? entry : kNoEntry;
}

CIpWhitelist& GetIpWhitelist() {
    static CNeverDestroyed<CIpWhitelist> whitelist;
    return whitelist.Get();
}
