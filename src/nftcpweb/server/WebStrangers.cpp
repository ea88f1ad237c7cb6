#include "nftcpweb/server/WebStrangers.h"

#include <algorithm>
#include <iterator>

#include "nfcommonlib/net/StrangerSeats.h"

void CWebStrangers::MakeRoom(int port, const std::function<bool(uint32_t address)>& isListed) {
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
    std::vector<uint32_t> addresses;
    std::ranges::transform(seated_, std::back_inserter(addresses), &platform::NetAddress::ip);
    // One that was cut off keeps its seat until the library has closed it, and is chosen again till then.
    for (const size_t leaving : ChooseWhoLeaves(addresses, kSeats)) {
        strangers[static_cast<size_t>(std::ranges::find(peers, seated_[leaving]) - peers.begin())].Shutdown();
    }
}
