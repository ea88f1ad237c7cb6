#pragma once

#include <cstdint>
#include <functional>
#include <mutex>
#include <vector>

#include "platform/net/Socket.h"

// The web server's library gives every connection a thread until its request is complete. Clients outside the whitelist
// only ever get a refusal, so they share a few threads of their own (nfcommonlib/net/StrangerSeats.h). However many of
// them keep silent, the operator does not wait, and the newest still learns why it is refused. Silent ones from the
// whitelist make room before they hold the last threads. Any thread.
class CWebStrangers {
public:
    static constexpr int kSeats = 8, kSeatsOfListed = 120;
    static constexpr int kThreads = kSeats + kSeatsOfListed + 8;  // some are always free, to see who comes

    // For every new connection. The library tells no address before the request is complete, so this looks at the
    // sockets themselves.
    void MakeRoom(int port, const std::function<bool(uint32_t address)>& isListed);

private:
    std::mutex mutex_;
    std::vector<platform::NetAddress> seated_;  // all callers, oldest first
};
