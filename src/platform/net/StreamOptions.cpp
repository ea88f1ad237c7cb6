#include "platform/net/StreamOptions.h"

#include <netinet/in.h>
#include <netinet/tcp.h>
#include <sys/socket.h>

#include "platform/net/Socket.h"

namespace platform {

void SetAcknowledgeLimit(CSocket& socket, uint32_t ms) {
    setsockopt(socket.GetDescriptor(), IPPROTO_TCP, TCP_USER_TIMEOUT, &ms, sizeof ms);
}

}  // namespace platform
