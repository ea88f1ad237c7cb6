#include "platform/net/StreamOptions.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "platform/net/Socket.h"

namespace platform {
namespace {

// The beginning of the kernel's record. The C library's stops before these counters.
struct LongTcpInfo {
    uint8_t state, others[103];
    uint64_t pacingRate, highestPacingRate, acknowledgedBytes, receivedBytes;
};

}  // namespace

void SetAcknowledgeLimit(CSocket& socket, uint32_t ms) {
    setsockopt(socket.GetDescriptor(), IPPROTO_TCP, TCP_USER_TIMEOUT, &ms, sizeof ms);
}

bool HasPeerSpoken(const CSocket& socket) {
    LongTcpInfo info = {};
    socklen_t size = sizeof info;
    getsockopt(socket.GetDescriptor(), IPPROTO_TCP, TCP_INFO, &info, &size);
    const bool hasFinished = info.state > TCP_FIN_WAIT2;  // the peer's FIN counts as a byte
    return info.receivedBytes > (hasFinished ? 1 : 0);
}

}  // namespace platform
