#include "farview/launcher/ConnectionItem.h"

#include <algorithm>

#include "farview/base/Variant.h"

namespace farview {
namespace {

// Of a password that cannot be read here, the stored form tells whether its owner has changed it.
bool IsSameEntry(const CConnectionItem& a, const CConnectionItem& b) {
    return a.SameTarget(b) && (!a.password.empty() || a.storedPassword == b.storedPassword);
}

ConnectionList::iterator Find(ConnectionList& list, const CConnectionItem& item) {
    return std::ranges::find_if(list, [&](const CConnectionItem& each) { return IsSameEntry(each, item); });
}

// Of equal entries, each takes one away.
ConnectionList Without(ConnectionList list, const ConnectionList& others) {
    for (const CConnectionItem& other : others) {
        if (const auto found = Find(list, other); found != list.end()) list.erase(found);
    }
    return list;
}

}  // namespace

bool CConnectionItem::SameTarget(const CConnectionItem& other) const {
    return name == other.name && host == other.host && password == other.password && audioMode == other.audioMode &&
           connectionMode == other.connectionMode;
}

std::string CConnectionItem::GetAddressText() const {
    if (connectionMode == ConnectionMode::Inbound) return "<" + host + ">";
    const bool lacksPort = !host.empty() && host.find(':') == std::string::npos;
    return lacksPort ? host + ":" + std::to_string(GetVariant().defaultPort) : host;
}

ConnectionList MergeConnections(const ConnectionList& base, const ConnectionList& mine, const ConnectionList& theirs) {
    if (mine == base) return theirs;
    ConnectionList merged = Without(Without(theirs, base), Without(mine, base));
    for (const CConnectionItem& kept : Without(mine, Without(base, theirs))) merged.push_back(kept);
    for (const CConnectionItem& their : theirs) {
        const auto found = Find(merged, their);
        if (found != merged.end() && found->product.IsEmpty()) found->product = their.product;
    }
    return merged;
}

}  // namespace farview
