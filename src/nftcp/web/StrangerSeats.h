#pragma once

#include <cstddef>
#include <list>
#include <mutex>

#include "platform/net/Socket.h"

// The web server's library gives every connection a thread until its request is complete. Clients outside the whitelist
// only ever get a refusal, so they share a few threads of their own: when one more comes, the one that has sat longest
// is cut off. However many of them keep silent, the operator does not wait, and the newest still learns why it is
// refused. Any thread.
class CStrangerSeats {
public:
    static constexpr size_t kSeats = 8;

    void Take(int localPort, platform::NetAddress peer);
    void Leave(platform::NetAddress peer);  // may be anybody's

private:
    struct Seat {
        platform::NetAddress peer;
        platform::CSocket socket;
    };

    std::mutex mutex_;
    std::list<Seat> seats_;  // oldest first
};
