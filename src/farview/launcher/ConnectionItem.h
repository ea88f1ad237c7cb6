#pragma once

#include <string>
#include <vector>

#include "nfcommonlib/text/StringAbbr.h"

namespace farview {

// Both as they are stored.
enum class AudioMode { Automatic = 0, Off = 1, Lossy = 2, Pcm = 3 };
enum class ConnectionMode { Outbound = 0, Inbound = 1 };

// One saved connection.
struct CConnectionItem {
    std::string name;  // the operator's comment
    std::string host;  // as typed, perhaps with ":port"; inbound: who may call
    std::string password;
    AudioMode audioMode = AudioMode::Automatic;
    ConnectionMode connectionMode = ConnectionMode::Outbound;
    CStringAbbr product;  // as the engine called itself last time
    // As the list has it. It stays when it cannot be read here, since another user who shares the list may have stored
    // it.
    std::string storedPassword;

    bool SameTarget(const CConnectionItem& other) const;  // in all that the operator enters
    std::string GetAddressText() const;                   // "studio:7300", "<10.0.0.*:7373>"
    bool operator==(const CConnectionItem&) const = default;
};

using ConnectionList = std::vector<CConnectionItem>;

// Two launchers began with `base`. What either has added, changed or deleted since holds in the result; where both have
// changed one entry, it has both versions.
ConnectionList MergeConnections(const ConnectionList& base, const ConnectionList& mine, const ConnectionList& theirs);

}  // namespace farview
