#include "platform/net/AdapterState.h"

#include <algorithm>
#include <cstring>
#include <fstream>
#include <sstream>

#include <arpa/inet.h>
#include <linux/rtnetlink.h>
#include <net/if.h>
#include <sys/socket.h>
#include <unistd.h>

namespace platform {
namespace {

void TakeAddress(const nlmsghdr* message, unsigned index, AdapterState& state) {
    const auto* const entry = static_cast<const ifaddrmsg*>(NLMSG_DATA(message));
    if (entry->ifa_index != index || state.address != 0) return;
    auto length = IFA_PAYLOAD(message);
    for (const rtattr* item = IFA_RTA(entry); RTA_OK(item, length); item = RTA_NEXT(item, length)) {
        if (item->rta_type != IFA_LOCAL) continue;
        std::memcpy(&state.address, RTA_DATA(item), sizeof state.address);
        state.address = ntohl(state.address);
        state.netmask = entry->ifa_prefixlen == 0 ? 0 : ~0U << (32 - entry->ifa_prefixlen);
        state.isDhcp = (entry->ifa_flags & IFA_F_PERMANENT) == 0;
    }
}

// Only the kernel's own list tells whether an address runs out.
void ReadFirstAddress(unsigned index, AdapterState& state) {
    const int fd = socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_ROUTE);
    if (fd < 0) return;
    const struct {
        nlmsghdr header{.nlmsg_len = NLMSG_LENGTH(sizeof(ifaddrmsg)),
                        .nlmsg_type = RTM_GETADDR,
                        .nlmsg_flags = NLM_F_REQUEST | NLM_F_DUMP};
        ifaddrmsg filter{.ifa_family = AF_INET};
    } request;
    alignas(nlmsghdr) char buffer[16384];
    for (bool hasMore = send(fd, &request, sizeof request, 0) > 0; hasMore;) {
        ssize_t length = recv(fd, buffer, sizeof buffer, 0);
        hasMore = length > 0;
        for (auto* message = reinterpret_cast<nlmsghdr*>(buffer); hasMore && NLMSG_OK(message, length);
             message = NLMSG_NEXT(message, length)) {
            hasMore = message->nlmsg_type == RTM_NEWADDR;
            if (hasMore) TakeAddress(message, index, state);
        }
    }
    close(fd);
}

uint32_t ReadGateway(const std::string& name) {
    std::ifstream routes("/proc/net/route");
    for (std::string line; std::getline(routes, line);) {
        std::string adapter;
        uint32_t destination = 0, gateway = 0;
        const bool isRoute = !!(std::istringstream(line) >> adapter >> std::hex >> destination >> gateway);
        if (isRoute && adapter == name && destination == 0) return ntohl(gateway);
    }
    return 0;
}

int ReadAdapterNumber(const std::string& name, const char* file) {
    int number = 0;
    std::ifstream("/sys/class/net/" + name + "/" + file) >> number;
    return std::max(number, 0);
}

}  // namespace

AdapterState ReadAdapterState(const std::string& name) {
    AdapterState state;
    const unsigned index = if_nametoindex(name.c_str());
    if (index == 0) return state;
    ReadFirstAddress(index, state);
    state.gateway = ReadGateway(name);
    state.hasLink = ReadAdapterNumber(name, "carrier") != 0;
    state.speedMbits = state.hasLink ? ReadAdapterNumber(name, "speed") : 0;
    return state;
}

}  // namespace platform
