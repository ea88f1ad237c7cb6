#include "nftcpweb/server/WebStrangers.h"

#include <algorithm>
#include <iterator>

#include "nfcommonlib/net/StrangerSeats.h"

void CWebStrangers::MakeRoom(int port, const std::function<bool(uint32_t address)>& isListed) {
    using platform::CSocket;
    const std::scoped_lock lock(mutex_);
    std::vector<CSocket> callers = CSocket::ListAccepted(static_cast<uint16_t>(port));
    std::vector<platform::NetAddress> peers;
    std::ranges::transform(callers, std::back_inserter(peers), &CSocket::GetPeerAddress);

    std::erase_if(seated_, [&](const auto& peer) { return std::ranges::count(peers, peer) == 0; });
    for (const platform::NetAddress& peer : peers) {
        if (std::ranges::count(seated_, peer) == 0) seated_.push_back(peer);
    }
    std::vector<CSocket*> listed, strangers;
    std::vector<uint32_t> addresses;  // of the strangers
    for (const platform::NetAddress& peer : seated_) {
        CSocket* const caller = &callers[static_cast<size_t>(std::ranges::find(peers, peer) - peers.begin())];
        const bool isStranger = !isListed(peer.ip);
        (isStranger ? strangers : listed).push_back(caller);
        if (isStranger) addresses.push_back(peer.ip);
    }
    // One that was cut off keeps its seat until the library has closed it, and is chosen again till then.
    for (const size_t leaving : ChooseWhoLeaves(addresses, kSeats)) strangers[leaving]->Shutdown();
    if (!listed.empty()) listed.pop_back();  // the newest may not have had the time to speak
    (void)CutOffSilent(listed, kSeatsOfListed - 1);
}
