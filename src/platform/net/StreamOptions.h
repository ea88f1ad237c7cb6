#pragma once

#include <cstdint>

namespace platform {

class CSocket;

// A TCP connection fails when sent bytes stay unacknowledged for this long. Without it the system tries for a quarter
// of an hour, during which its keep-alive probes rest.
void SetAcknowledgeLimit(CSocket& socket, uint32_t ms);

// Whether anything has come over a TCP connection, read or not.
bool HasPeerSpoken(const CSocket& socket);

}  // namespace platform
