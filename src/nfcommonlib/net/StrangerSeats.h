#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "platform/net/Socket.h"

// The strangers of a TCP server are the callers that have not shown yet that they belong here: they are not on the
// whitelist, or have not logged in. They have places of their own, so they never keep out those who do belong; and a
// newcomer need not wait until one is free, but takes it. The one who goes has sat longest among those of the address
// that holds the most places. So whoever opens many silent connections takes places from himself, while several
// operators behind one router may come at once.

// Which callers must go so that no more than this many stay. The addresses stand in the order of coming.
std::vector<size_t> ChooseWhoLeaves(const std::vector<uint32_t>& addresses, size_t places);

// Who has sent nothing yet is a stranger, too, wherever he calls from: a web page can open connections from a computer
// that we trust. At a full server the oldest of these makes room for a newcomer, unless honest clients only listen
// there.
//
// Cuts them off until no more than this many callers stay, who stand in the order of coming. One whom it has cut off
// may still be among them the next time, and counts as gone. False: too many have spoken.
[[nodiscard]] bool CutOffSilent(std::span<platform::CSocket* const> callers, size_t places);
// For servers whose connections keep their sockets to themselves.
[[nodiscard]] bool CutOffSilent(uint16_t port, std::span<const platform::NetAddress> callers, size_t places);

// Callers who were cut off may keep their threads for a moment, this many at a time.
inline constexpr int kMostEnding = 32;
