#include "nfcommonlib/net/StrangerSeats.h"

#include <algorithm>
#include <numeric>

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
