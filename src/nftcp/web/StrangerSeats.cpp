#include "nftcp/web/StrangerSeats.h"

void CStrangerSeats::Take(int localPort, platform::NetAddress peer) {
    const std::scoped_lock lock(mutex_);
    if (seats_.size() == kSeats) {
        seats_.front().socket.Shutdown();
        seats_.pop_front();
    }
    seats_.push_back({peer, platform::CSocket::FindAccepted(static_cast<uint16_t>(localPort), peer)});
}

void CStrangerSeats::Leave(platform::NetAddress peer) {
    const std::scoped_lock lock(mutex_);
    seats_.remove_if([&](const Seat& seat) { return seat.peer == peer; });
}
