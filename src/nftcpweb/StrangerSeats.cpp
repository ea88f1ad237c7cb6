#include "nftcpweb/StrangerSeats.h"

#include <algorithm>
#include <iterator>

void CStrangerSeats::MakeRoom(int port, const std::function<bool(uint32_t address)>& isListed) {
    using platform::CSocket;
    const std::scoped_lock lock(mutex_);
    std::vector<CSocket> strangers = CSocket::ListAccepted(static_cast<uint16_t>(port));
    std::erase_if(strangers, [&](const CSocket& socket) { return isListed(socket.GetPeerAddress().ip); });
    std::vector<platform::NetAddress> peers;
    std::ranges::transform(strangers, std::back_inserter(peers), &CSocket::GetPeerAddress);

    std::erase_if(seated_, [&](const auto& peer) { return std::ranges::count(peers, peer) == 0; });
    for (const platform::NetAddress& peer : peers) {
        if (std::ranges::count(seated_, peer) == 0) seated_.push_back(peer);
    }
    // One that was cut off stays the oldest until the library has closed it.
    for (size_t i = 0; i + kSeats < seated_.size(); ++i) {
        strangers[static_cast<size_t>(std::ranges::find(peers, seated_[i]) - peers.begin())].Shutdown();
    }
}
