#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace bassstreaming {

// Addresses with blanks between them; one without a scheme gets "http://".
std::vector<std::string> SplitUrlList(std::string_view text);

// One of the http and https addresses in an M3U or PLS playlist, which take turns; empty when there is none.
std::string FindPlaylistEntry(std::string_view playlist, size_t turn);

// The local address that connections leave from, in host order. The text is empty (0, any), a dotted address, or the
// hardware address of an adapter.
inline constexpr uint32_t kUnusableBindAddress = 0xFFFFFFFF;
uint32_t ResolveBindAddress(std::string_view text);

}  // namespace bassstreaming
