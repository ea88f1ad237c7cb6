#include "platform/net/DatagramOptions.h"

#include <cstring>
#include <memory>

#include <fcntl.h>
#include <ifaddrs.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "platform/net/Socket.h"

namespace platform {

bool MakeRawSender(CSocket& udp) {
    // A raw socket of protocol UDP would queue a copy of every datagram that the machine receives.
    const int raw = socket(AF_INET, SOCK_RAW | SOCK_CLOEXEC, IPPROTO_RAW);
    if (raw < 0) return false;
    const bool isReplaced = dup3(raw, udp.GetDescriptor(), O_CLOEXEC) >= 0;
    close(raw);
    return isReplaced;
}

void SetTimeToLive(CSocket& socket, int hops) {
    setsockopt(socket.GetDescriptor(), IPPROTO_IP, IP_TTL, &hops, sizeof hops);
}

bool TieToInterface(CSocket& socket, uint32_t interfaceIp) {
    ifaddrs* first = nullptr;
    if (getifaddrs(&first) != 0) return false;
    const std::unique_ptr<ifaddrs, void (*)(ifaddrs*)> owner(first, freeifaddrs);
    for (const ifaddrs* entry = first; entry; entry = entry->ifa_next) {
        if (!entry->ifa_addr || entry->ifa_addr->sa_family != AF_INET) continue;
        if (reinterpret_cast<const sockaddr_in*>(entry->ifa_addr)->sin_addr.s_addr != htonl(interfaceIp)) continue;
        const auto length = static_cast<socklen_t>(std::strcspn(entry->ifa_name, ":"));  // "eth0:1" is on "eth0"
        return setsockopt(socket.GetDescriptor(), SOL_SOCKET, SO_BINDTODEVICE, entry->ifa_name, length) == 0;
    }
    return false;
}

}  // namespace platform
