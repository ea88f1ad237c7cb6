#include "nfcommonlib/system/machine/NetworkAdapters.h"

#include <algorithm>
#include <initializer_list>
#include <mutex>
#include <span>
#include <string_view>
#include <utility>

#include "nfcommonlib/system/settings/RegistryHandler.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/net/NetworkInterfaces.h"
#include "platform/net/Socket.h"

namespace {

constexpr char kSettingsKey[] = "SOFTWARE\\ZiVudidu";
constexpr char kOlderSettingsKey[] = "SOFTWARE\\Quorvane\\ZiVudidu";
constexpr size_t kMostLower = 256;
constexpr auto kMachine = platform::RegistryRoot::LocalMachine;

constexpr auto kPseudoWords =
    std::to_array<std::string_view>({"bluetooth", "vmnet", "tapi", "tap", "isatap", "teredo", "loopback", "pseudo",
                                     "vpn", "teamviewer", "kaspersky", "escort", "tunneling", "tunnel"});
constexpr auto kUsbWords = std::to_array<std::string_view>({"usb", "usb3gigv1", "dock", "usb-c"});

bool HasWord(const std::string& text, std::span<const std::string_view> words) {
    return std::any_of(words.begin(), words.end(),
                       [&](std::string_view word) { return FindWordNoCase(text, word) >= 0; });
}

// Operators write addresses in several ways.
std::string NormalMac(const std::string& text) {
    std::string out = ToUpperString(text);
    TrimSpaces(out);
    std::replace(out.begin(), out.end(), ':', '-');
    return out;
}

std::string MacText(const std::vector<uint8_t>& address) {
    std::string out;
    for (const uint8_t byte : address) AppendFormat(out, out.empty() ? "%02X" : "-%02X", byte);
    return out;
}

MacBytes SixBytes(const std::vector<uint8_t>& address) {
    MacBytes out = {};
    if (address.size() == out.size()) std::copy(address.begin(), address.end(), out.begin());
    return out;
}

NetworkAdapterInfo FromInterface(const platform::NetworkInterface& source) {
    NetworkAdapterInfo out;
    out.adapterName = source.name;
    out.description = source.description;
    out.friendlyName = source.name;
    out.macText = MacText(source.address);
    out.ipv4 = source.ipv4;
    out.macBytes = SixBytes(source.address);
    out.permanentMac = SixBytes(source.permanentAddress);
    out.isUmc = source.isAddressSetByHand;
    out.isLinked = source.isUp;
    out.lower = source.lower;
    ClassifyAdapter(out);
    return out;
}

AdapterPreferences ReadPreferences() {
    AdapterPreferences out;
    CRegistryHandler::ReadStringAt(kMachine, kSettingsKey, "PrimaryMAC", out.primaryMac);
    out.sonaplexMac = ReadSonaplexMacSetting();
    int32_t wireless = 0, usb = 0;
    CRegistryHandler::ReadDwordAt(kMachine, kOlderSettingsKey, "PreferWirelessMAC", wireless);
    CRegistryHandler::ReadDwordAt(kMachine, kSettingsKey, "PreferWirelessMAC", wireless);
    CRegistryHandler::ReadDwordAt(kMachine, kSettingsKey, "PreferUsbEthernet", usb);
    out.preferWireless = wireless != 0;
    out.preferUsb = usb != 0;
    return out;
}

template <class Condition>
int FindFirst(const std::vector<NetworkAdapterInfo>& adapters, Condition condition) {
    const auto found = std::find_if(adapters.begin(), adapters.end(), condition);
    return found == adapters.end() ? -1 : static_cast<int>(found - adapters.begin());
}

bool IsOnline(const NetworkAdapterInfo& adapter) {
    return adapter.isLinked && !adapter.ipv4.empty();
}

// By a normal, non-empty address.
bool IsNamed(const NetworkAdapterInfo& adapter, const std::string& mac) {
    return !mac.empty() && (adapter.macText == mac || std::ranges::count(adapter.coveredMacs, mac) > 0);
}

// A bridge without a card, such as "docker0", leads to containers and virtual machines only.
bool LeadsNowhere(const NetworkAdapterInfo& adapter) {
    return FindWordNoCase(adapter.description, "bridge") >= 0 && adapter.coveredMacs.empty();
}

// The first of those that fit best; -1 for none.
template <class Condition>
int FindBest(const std::vector<NetworkAdapterInfo>& adapters, Condition condition) {
    int best = -1, bestMerit = -1;
    for (size_t i = 0; i < adapters.size(); ++i) {
        const bool isLinked = adapters[i].isLinked && !LeadsNowhere(adapters[i]);
        const int merit = isLinked + (isLinked && IsOnline(adapters[i]));
        if (adapters[i].isCovered || !condition(adapters[i]) || merit <= bestMerit) continue;
        best = static_cast<int>(i);
        bestMerit = merit;
    }
    return best;
}

struct Record {
    std::mutex mutex;
    std::vector<NetworkAdapterInfo> adapters;  // by friendly name
    NetworkAdapterInfo primary;                // the last one there was
    bool isLoaded = false;
    bool isFound = false;

    bool Load() {
        adapters.clear();
        isLoaded = isFound = false;
        std::vector<NetworkAdapterInfo> list;
        if (!EnumerateNetworkAdapters(list)) return false;
        std::stable_sort(list.begin(), list.end(), [](const auto& a, const auto& b) {
            return CompareNoCase(a.friendlyName, b.friendlyName) < 0;
        });
        const int chosen = ChoosePrimaryAdapter(list, ReadPreferences());
        if (chosen < 0) return false;
        primary = list[static_cast<size_t>(chosen)];
        adapters = std::move(list);
        isLoaded = isFound = true;
        return true;
    }

    bool Ensure() { return (isLoaded && IsOnline(primary)) || Load(); }
};

Record& GetRecord() {
    static CNeverDestroyed<Record> record;
    return record.Get();
}

// Calls use(record) while nobody else does.
template <class Use>
auto WithRecord(Use use) {
    Record& record = GetRecord();
    const std::scoped_lock lock(record.mutex);
    return use(record);
}

}  // namespace

std::string NetworkAdapterInfo::Describe() const {
    std::string addresses, flags;
    for (const std::string& address : ipv4) addresses += (addresses.empty() ? "" : ", ") + address;
    const std::initializer_list<std::pair<bool, const char*>> names = {
        {isVirtual, "Virtual "}, {isWireless, "Wireless "}, {isPseudo, "Pseudo "}, {isUsb, "USB "}, {isUmc, "UMC "}};
    for (const auto& [isSet, name] : names) flags += isSet ? name : "";
    TrimSpaces(flags);
    return FormatString(
        "Network Adapter Idx %i\nAdapterName: %s\nDescription: %s\nFriendlyName: %s\nMAC: %s\nLinked: %s\nIP: %s\n"
        "Flags: %s",
        index, adapterName.c_str(), description.c_str(), friendlyName.c_str(), macText.c_str(), isLinked ? "YES" : "NO",
        addresses.c_str(), flags.empty() ? "None" : flags.c_str());
}

bool EnsureAdapterListLoaded() {
    return WithRecord([](Record& record) { return record.Ensure(); });
}

bool LoadPrimaryAdapter() {
    return WithRecord([](Record& record) { return record.Load(); });
}

void InvalidateAdapterList() {
    WithRecord([](Record& record) { record.isLoaded = false; });
}

bool HasPrimaryAdapter() {
    return WithRecord([](Record& record) { return record.isFound; });
}

bool GetPrimaryMacBytes(MacBytes& out) {
    return WithRecord([&](Record& record) {
        record.Ensure();
        out = record.isFound ? record.primary.macBytes : MacBytes();
        return record.isFound;
    });
}

std::string GetPrimaryFriendlyName() {
    return WithRecord([](Record& record) { return record.primary.friendlyName; });
}

std::optional<NetworkAdapterInfo> GetPrimaryAdapterEntry() {
    return WithRecord([](Record& record) { return record.isFound ? std::optional(record.primary) : std::nullopt; });
}

std::optional<NetworkAdapterInfo> FindAdapterByFriendlyName(const std::string& name) {
    return WithRecord([&](Record& record) -> std::optional<NetworkAdapterInfo> {
        const int found =
            FindFirst(record.adapters, [&](const auto& adapter) { return EqualNoCase(adapter.friendlyName, name); });
        if (found < 0) return {};
        return record.adapters[static_cast<size_t>(found)];
    });
}

std::optional<NetworkAdapterInfo> SelectAoipAdapter() {
    return WithRecord([](Record& record) -> std::optional<NetworkAdapterInfo> {
        const int chosen = ChooseAoipAdapter(record.adapters, record.primary.macText, ReadSonaplexMacSetting());
        if (chosen < 0) return {};
        return record.adapters[static_cast<size_t>(chosen)];
    });
}

std::optional<NetworkAdapterInfo> FindAdapterByMac(const MacBytes& mac) {
    std::vector<NetworkAdapterInfo> adapters;
    EnumerateNetworkAdapters(adapters);
    const int found = FindFirst(adapters, [&](const auto& adapter) { return adapter.macBytes == mac; });
    if (found < 0) return {};
    return adapters[static_cast<size_t>(found)];
}

bool EnumerateNetworkAdapters(std::vector<NetworkAdapterInfo>& out) {
    out.clear();
    const auto interfaces = platform::ListNetworkInterfaces();
    if (!interfaces) return false;
    for (const platform::NetworkInterface& source : *interfaces) {
        if (source.address.empty()) continue;
        out.push_back(FromInterface(source));
        out.back().index = static_cast<int32_t>(out.size()) - 1;
    }
    CoverCards(out);
    return true;
}

void GetHostIpMac(std::string* hostName, std::string* ip, std::string* mac) {
    EnsureAdapterListLoaded();
    const std::string name = platform::HostName();
    if (hostName) *hostName = name.empty() ? "error" : name;
    const auto primary = GetPrimaryAdapterEntry();
    if (ip) {
        *ip = name.empty() ? "unknown" : "N/A";
        // Its address may have changed since the list was read.
        std::vector<NetworkAdapterInfo> adapters;
        EnumerateNetworkAdapters(adapters);
        for (const NetworkAdapterInfo& adapter : adapters) {
            const bool isPrimary = primary && adapter.adapterName == primary->adapterName;
            if (isPrimary && adapter.isLinked && !adapter.ipv4.empty()) *ip = adapter.ipv4[0];
        }
    }
    if (mac) *mac = WithRecord([](Record& record) { return record.primary.macText; });
}

std::string ReadSonaplexMacSetting() {
    std::string out;
    CRegistryHandler::ReadStringAt(kMachine, kSettingsKey, "SonaplexMAC", out);
    return out;
}

void ClassifyAdapter(NetworkAdapterInfo& adapter) {
    const std::string& text = adapter.description;
    adapter.isVirtual = FindWordNoCase(text, "virtual") >= 0;
    adapter.isWireless =
        FindWordNoCase(text, "wireless") >= 0 || FindNoCase(text, "wi-fi") >= 0 || FindNoCase(text, "802.11") >= 0;
    adapter.isPseudo = HasWord(text, kPseudoWords);
    adapter.isUsb = HasWord(text, kUsbWords);
}

void CoverCards(std::vector<NetworkAdapterInfo>& adapters) {
    for (NetworkAdapterInfo& upper : adapters) {
        if (upper.ipv4.empty()) continue;
        std::vector<std::string> below = upper.lower;  // a bridge may lie on a bond
        for (size_t i = 0; i < std::min(below.size(), kMostLower); ++i) {
            const int found = FindFirst(adapters, [&](const auto& each) { return each.adapterName == below[i]; });
            if (found < 0) continue;
            NetworkAdapterInfo& lower = adapters[static_cast<size_t>(found)];
            below.insert(below.end(), lower.lower.begin(), lower.lower.end());
            if (!lower.ipv4.empty()) continue;
            lower.isCovered = true;
            upper.coveredMacs.push_back(lower.macText);
            if (lower.isVirtual) continue;
            upper.isVirtual = false;
            upper.isWireless = lower.isWireless;
            upper.isUsb = lower.isUsb;
        }
    }
}

int ChoosePrimaryAdapter(const std::vector<NetworkAdapterInfo>& adapters, const AdapterPreferences& preferences) {
    const std::string primaryMac = NormalMac(preferences.primaryMac), sonaplexMac = NormalMac(preferences.sonaplexMac);
    using Adapter = NetworkAdapterInfo;
    const auto isReal = [](const Adapter& adapter) { return !adapter.isVirtual && !adapter.isPseudo; };
    const auto first = [&](auto condition) {
        return FindBest(adapters,
                        [&](const Adapter& adapter) { return !IsNamed(adapter, sonaplexMac) && condition(adapter); });
    };
    int chosen = FindBest(adapters, [&](const Adapter& adapter) { return IsNamed(adapter, primaryMac); });
    if (chosen < 0 && preferences.preferWireless) {
        chosen = first([&](const Adapter& adapter) { return isReal(adapter) && adapter.isWireless; });
    }
    if (chosen < 0 && preferences.preferUsb) {
        chosen = first([&](const Adapter& adapter) { return isReal(adapter) && adapter.isUsb; });
    }
    if (chosen < 0) chosen = first([&](const Adapter& adapter) { return isReal(adapter) && !adapter.isWireless; });
    if (chosen < 0) chosen = first(isReal);
    if (chosen < 0) chosen = first([](const Adapter& adapter) { return !adapter.isPseudo; });
    return chosen;
}

int ChooseAoipAdapter(const std::vector<NetworkAdapterInfo>& adapters, const std::string& primaryMac,
                      const std::string& sonaplexMac) {
    const auto isEligible = [&](const NetworkAdapterInfo& adapter) {
        return !EqualNoCase(adapter.macText, primaryMac) && !adapter.isPseudo && !adapter.isWireless;
    };
    const std::string wanted = NormalMac(sonaplexMac);
    const int chosen = FindBest(adapters, [&](const auto& each) { return isEligible(each) && IsNamed(each, wanted); });
    // Those of containers and virtual machines lead nowhere.
    return chosen >= 0 ? chosen
                       : FindBest(adapters, [&](const auto& each) { return isEligible(each) && !each.isVirtual; });
}
