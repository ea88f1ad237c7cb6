#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace snmp {

// An object identifier. Vectors compare in the order that SNMP walks in.
using Oid = std::vector<uint32_t>;

// Every piece between dots is a component, 0 when it is empty or no number: ".1.3" is 0.1.3.
Oid ParseOid(std::string_view text);
std::string FormatOid(const Oid& oid);  // "1.3.6"
Oid JoinOids(Oid root, const Oid& below);

}  // namespace snmp
