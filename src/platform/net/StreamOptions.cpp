#include "platform/net/StreamOptions.h"

#include <linux/tcp.h>
#include <netinet/in.h>
#include <sys/socket.h>

#include "platform/net/Socket.h"

namespace platform {

void SetAcknowledgeLimit(CSocket& socket, uint32_t ms) {
    setsockopt(socket.GetDescriptor(), IPPROTO_TCP, TCP_USER_TIMEOUT, &ms, sizeof ms);
}

bool HasPeerSpoken(const CSocket& socket) {
    constexpr int kFinWait2 = 5;  // in the states above this one, the peer's FIN counts as a byte
    tcp_info info = {};
    socklen_t size = sizeof info;
    getsockopt(socket.GetDescriptor(), IPPROTO_TCP, TCP_INFO, &info, &size);
    return info.tcpi_bytes_received > (info.tcpi_state > kFinWait2 ? 1 : 0);
}

}  // namespace platform
