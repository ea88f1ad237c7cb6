#include "nfcommonlib/net/StrangerSeats.h"

#include <algorithm>
#include <iterator>
#include <numeric>

#include "platform/net/StreamOptions.h"

std::vector<size_t> ChooseWhoLeaves(const std::vector<uint32_t>& addresses, size_t places) {
    std::vector<size_t> staying(addresses.size()), leaving;
    std::iota(staying.begin(), staying.end(), size_t{0});
    while (staying.size() > places) {
        const auto placesOf = [&](size_t caller) {
            return std::ranges::count(staying, addresses[caller], [&](size_t other) { return addresses[other]; });
        };
        const auto next = std::ranges::max_element(staying, {}, placesOf);  // the first of equals
        leaving.push_back(*next);
        staying.erase(next);
    }
    return leaving;
}

bool CutOffSilent(std::span<platform::CSocket* const> callers, size_t places) {
    size_t surplus = callers.size() - std::min(callers.size(), places);
    for (platform::CSocket* const caller : callers) {
        if (surplus == 0) break;
        if (platform::HasPeerSpoken(*caller)) continue;
        caller->Shutdown();
        --surplus;
    }
    return surplus == 0;
}

bool CutOffSilent(uint16_t port, std::span<const platform::NetAddress> callers, size_t places) {
    using platform::CSocket;
    if (callers.size() <= places) return true;  // spares the look through all descriptors
    std::vector<CSocket> connections = CSocket::ListAccepted(port);
    std::vector<platform::NetAddress> peers;
    std::ranges::transform(connections, std::back_inserter(peers), &CSocket::GetPeerAddress);
    std::vector<CSocket*> connected;
    for (const platform::NetAddress& caller : callers) {
        const auto found = std::ranges::find(peers, caller);
        if (found != peers.end()) connected.push_back(&connections[static_cast<size_t>(found - peers.begin())]);
    }
    return CutOffSilent(connected, places);
}
