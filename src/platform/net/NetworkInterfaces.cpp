#include "platform/net/NetworkInterfaces.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <filesystem>
#include <memory>

#include <arpa/inet.h>
#include <ifaddrs.h>
#include <linux/ethtool.h>
#include <linux/if_tun.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <netpacket/packet.h>
#include <sys/ioctl.h>
#include <sys/socket.h>
#include <unistd.h>

#include "platform/files/FactFile.h"
#include "platform/files/File.h"
#include "platform/text/ErrorNumbers.h"

namespace platform {
namespace {

namespace fs = std::filesystem;

// Kinds of hardware stand below, loopback, tunnels and other things without a MAC address above.
constexpr int kFirstKindWithoutHardware = 256;
constexpr int kAddressSetByHand = 3;

// "bridge", "vlan", "wlan" and so on; empty for plain network cards.
std::string ReadDeviceType(const fs::path& folder) {
    const std::string text = ReadWholeFile((folder / "uevent").native()).value_or("");
    constexpr std::string_view kName = "DEVTYPE=";
    const size_t at = text.find(kName);
    return at == text.npos ? "" : text.substr(at + kName.size(), text.find('\n', at) - at - kName.size());
}

std::string KindOf(const fs::path& folder) {
    std::error_code error;
    const std::string tunFlags = ReadFact((folder / "tun_flags").native());
    if (!tunFlags.empty()) return (std::strtol(tunFlags.c_str(), nullptr, 16) & IFF_TAP) != 0 ? "TAP" : "Tunnel";
    std::string type = ReadDeviceType(folder);
    if (type == "wlan" || fs::exists(folder / "phy80211", error)) return "Wireless";
    if (type.empty()) return "Ethernet";
    type[0] = static_cast<char>(std::toupper(static_cast<unsigned char>(type[0])));
    return type;
}

// In words, as other systems have them from the makers of adapters.
std::string Describe(const std::string& name) {
    std::error_code error;
    const fs::path folder = fs::canonical("/sys/class/net/" + name, error);
    const std::string place = folder.native();
    std::string out;
    if (place.find("/devices/virtual/") != place.npos) out += "Virtual ";
    if (place.find("/usb") != place.npos) out += "USB ";
    out += KindOf(folder) + " Adapter";
    const std::string driver = fs::read_symlink(folder / "device/driver", error).filename().native();
    return error ? out : out + " (" + driver + ')';
}

std::vector<std::string> ReadLower(const std::string& name) {
    constexpr std::string_view kPrefix = "lower_";
    std::error_code error;
    std::vector<std::string> out;
    for (const fs::directory_entry& entry : fs::directory_iterator("/sys/class/net/" + name, error)) {
        const std::string file = entry.path().filename().native();
        if (file.starts_with(kPrefix)) out.push_back(file.substr(kPrefix.size()));
    }
    return out;
}

std::vector<uint8_t> ReadPermanentAddress(const std::string& name) {
    constexpr size_t kMaxBytes = 32;
    alignas(ethtool_perm_addr) uint8_t buffer[sizeof(ethtool_perm_addr) + kMaxBytes] = {};
    auto* answer = reinterpret_cast<ethtool_perm_addr*>(buffer);
    answer->cmd = ETHTOOL_GPERMADDR;
    answer->size = kMaxBytes;
    ifreq request = {};
    name.copy(request.ifr_name, sizeof request.ifr_name - 1);
    request.ifr_data = reinterpret_cast<char*>(buffer);
    const int fd = socket(AF_INET, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    const bool isRead = fd >= 0 && ioctl(fd, SIOCETHTOOL, &request) == 0;
    if (fd >= 0) close(fd);
    const size_t size = isRead ? std::min<size_t>(answer->size, kMaxBytes) : 0;
    const uint8_t* data = buffer + sizeof(ethtool_perm_addr);
    const bool isKnown = std::any_of(data, data + size, [](uint8_t byte) { return byte != 0; });
    return isKnown ? std::vector<uint8_t>(data, data + size) : std::vector<uint8_t>();
}

NetworkInterface ReadInterface(const ifaddrs& entry) {
    NetworkInterface out{
        .name = entry.ifa_name, .description = Describe(entry.ifa_name), .lower = ReadLower(entry.ifa_name)};
    const auto& link = *reinterpret_cast<const sockaddr_ll*>(entry.ifa_addr);
    if (link.sll_hatype < kFirstKindWithoutHardware) {
        const size_t size = std::min<size_t>(link.sll_halen, sizeof link.sll_addr);
        out.address.assign(link.sll_addr, link.sll_addr + size);
        out.permanentAddress = ReadPermanentAddress(out.name);
    }
    const std::string origin = ReadFact("/sys/class/net/" + out.name + "/addr_assign_type");
    out.isAddressSetByHand = std::atoi(origin.c_str()) == kAddressSetByHand;
    constexpr unsigned kUpAndConnected = IFF_UP | IFF_RUNNING;
    out.isUp = (entry.ifa_flags & kUpAndConnected) == kUpAndConnected;
    return out;
}

using AddressList = std::unique_ptr<ifaddrs, void (*)(ifaddrs*)>;

// Null when the system gives none, and errno says why.
AddressList ReadAddressList() {
    ifaddrs* first = nullptr;
    return {getifaddrs(&first) == 0 ? first : nullptr, freeifaddrs};
}

std::string AddressText(const sockaddr& address) {
    char text[INET_ADDRSTRLEN] = "";
    inet_ntop(AF_INET, &reinterpret_cast<const sockaddr_in&>(address).sin_addr, text, sizeof text);
    return text;
}

}  // namespace

std::optional<std::vector<NetworkInterface>> ListNetworkInterfaces() {
    const AddressList list = ReadAddressList();
    const ifaddrs* const first = list.get();
    if (!first) {
        SetLastError(ErrorFromErrno(errno));
        return {};
    }
    std::vector<NetworkInterface> out;
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (entry->ifa_addr && entry->ifa_addr->sa_family == AF_PACKET) out.push_back(ReadInterface(*entry));
    }
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        // A second address may have a label of its own, "eth0:1".
        const std::string label = entry->ifa_name, name = label.substr(0, label.find(':'));
        const auto owner = std::find_if(out.begin(), out.end(), [&](const auto& each) { return each.name == name; });
        if (owner != out.end()) owner->ipv4.push_back(AddressText(*entry->ifa_addr));
    }
    return out;
}

bool IsOwnAddress(uint32_t ip) {
    constexpr uint32_t kThisHost = 0, kLoopback = 127;  // the first of the four parts; 0.0.0.0 leads here as well
    if (ip >> 24 == kThisHost || ip >> 24 == kLoopback) return true;
    const AddressList list = ReadAddressList();
    for (const ifaddrs* entry = list.get(); entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        if (reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr == htonl(ip)) return true;
    }
    return false;
}

}  // namespace platform
