#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

using MacBytes = std::array<uint8_t, 6>;

struct NetworkAdapterInfo {
    int32_t index = 0;  // in the system's order
    std::string adapterName;
    std::string description;   // tells the kind of adapter in words: "USB Wireless Adapter (mt7601u)"
    std::string friendlyName;  // the name that the network configuration uses
    std::string macText;       // "00-1A-2B-3C-4D-5E"
    std::vector<std::string> ipv4;
    MacBytes macBytes = {};
    MacBytes permanentMac = {};  // as made, zero when unknown
    bool isVirtual = false;
    bool isWireless = false;
    bool isPseudo = false;  // tunnels and the like
    bool isUsb = false;
    bool isUmc = false;  // its address was set by hand
    bool isLinked = false;
    std::vector<std::string> lower;  // names of the adapters that a bridge, bond or VLAN is made of
    bool isCovered = false;          // another one stands for it, see CoverCards
    std::vector<std::string> coveredMacs;

    std::string Describe() const;  // several lines, for logs and pages
};

// The adapters of this computer and the choice of two of them: the primary one, whose address identifies the engine,
// and the one that carries audio over IP. Operators steer it through registry values. The list is read until the
// primary one has a link and an address, since a network may come up after the engine, and then kept until it is
// invalidated. All functions may be called from any thread.

bool EnsureAdapterListLoaded();  // true when there is a primary adapter
void InvalidateAdapterList();

bool GetPrimaryMacBytes(MacBytes& out);  // zero and false without one
std::string GetPrimaryFriendlyName();
std::optional<NetworkAdapterInfo> GetPrimaryAdapterEntry();
std::optional<NetworkAdapterInfo> SelectAoipAdapter();  // never the primary one

// These look at the system itself, not at the list.
std::optional<NetworkAdapterInfo> FindAdapterByMac(const MacBytes& mac);
bool EnumerateNetworkAdapters(std::vector<NetworkAdapterInfo>& out);

// Host name, and the first address and MAC text of the primary adapter. Each may be null.
void GetHostIpMac(std::string* hostName, std::string* ip, std::string* mac);

std::string ReadSonaplexMacSetting();

// The rules of the choice themselves.
struct AdapterPreferences {
    std::string primaryMac;   // "PrimaryMAC", in any case, with "-" or ":"
    std::string sonaplexMac;  // "SonaplexMAC"
    bool preferWireless = false;
    bool preferUsb = false;
};
void ClassifyAdapter(NetworkAdapterInfo& adapter);  // by the words of its description
// A bridge, bond or VLAN that has an address, while the card below it has none, stands for the card from now on.
void CoverCards(std::vector<NetworkAdapterInfo>& adapters);

// Position in a list sorted by friendly name, -1 for none. Of several that would do, one with link and address wins.
int ChoosePrimaryAdapter(const std::vector<NetworkAdapterInfo>& adapters, const AdapterPreferences& preferences);
int ChooseAoipAdapter(const std::vector<NetworkAdapterInfo>& adapters, const std::string& primaryMac,
                      const std::string& sonaplexMac);

// --- Idle: no program switches these on ---

bool LoadPrimaryAdapter();  // reads the list anew
bool HasPrimaryAdapter();
std::optional<NetworkAdapterInfo> FindAdapterByFriendlyName(const std::string& name);  // any case
