#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

// The strangers of a TCP server are the callers that have not shown yet that they belong here: they are not on the
// whitelist, or have not logged in. They have places of their own, so they never keep out those who do belong; and a
// newcomer need not wait until one is free, but takes it. The one who goes has sat longest among those of the address
// that holds the most places. So whoever opens many silent connections takes places from himself, while several
// operators behind one router may come at once.

// Which callers must go so that no more than this many stay. The addresses stand in the order of coming.
std::vector<size_t> ChooseWhoLeaves(const std::vector<uint32_t>& addresses, size_t places);
