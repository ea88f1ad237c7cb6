#include "nfcommonlib/net/QwaveFlow.h"

#include <array>

namespace {

// Priorities that need no rights; the highest leave before all other traffic.
constexpr std::array<int, 6> kPriorities = {0, 2, 4, 6, 6, 6};

}  // namespace

void CQwaveFlow::Assign(platform::CSocket& socket, platform::NetAddress destination, TrafficType type) {
    if (socket_ == &socket && destination_ == destination && type_ == type) return;
    Remove();
    if (!socket.IsOpen() || destination.ip == 0) return;
    socket_ = &socket;
    destination_ = destination;
    type_ = type;
    socket.SetSendPriority(kPriorities[type]);
}

void CQwaveFlow::Remove() {
    if (socket_) socket_->SetSendPriority(0);
    socket_ = nullptr;
}
