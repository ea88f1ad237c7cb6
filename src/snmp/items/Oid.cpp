#include "snmp/items/Oid.h"

#include <algorithm>
#include <cstdlib>

namespace snmp {

Oid ParseOid(std::string_view text) {
    Oid oid;
    for (size_t start = 0; start <= text.size();) {
        const size_t end = std::min(text.find('.', start), text.size());
        const std::string piece(text.substr(start, end - start));
        oid.push_back(static_cast<uint32_t>(std::strtoll(piece.c_str(), nullptr, 10)));
        start = end + 1;
    }
    return oid;
}

std::string FormatOid(const Oid& oid) {
    std::string text;
    for (const uint32_t component : oid) {
        if (!text.empty()) text += '.';
        text += std::to_string(component);
    }
    return text;
}

Oid JoinOids(Oid root, const Oid& below) {
    root.insert(root.end(), below.begin(), below.end());
    return root;
}

}  // namespace snmp
