#pragma once

#include <cstdint>

// What real-time streams need of an open UDP socket beyond the usual. Addresses are in host order.

namespace platform {

class CSocket;

// From now on the sender writes the IP and UDP headers itself, and nothing is received. Options set before are lost.
// Without the right to do so it is false, and the socket stays what it was.
[[nodiscard]] bool MakeRawSender(CSocket& socket);

void SetTimeToLive(CSocket& socket, int hops);  // of unicast packets

// The socket sends and receives through the adapter with this address only. False when there is none.
bool TieToInterface(CSocket& socket, uint32_t interfaceIp);

}  // namespace platform
