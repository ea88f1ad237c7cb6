#pragma once

#include <cstdint>
#include <vector>

#include "snmp/items/MibwrightItem.h"

// What passes between the agent and the SNMP service that hosts it. The numbers are those of the protocol.
namespace snmp {

enum class PduType : uint8_t { Get = 0xA0, GetNext = 0xA1, Set = 0xA3 };
enum class ErrorStatus { NoError = 0, NoSuchName = 2, ReadOnly = 4, ResourceUnavailable = 13 };

inline constexpr int kEnterpriseSpecificTrap = 6;

struct Binding {
    Oid name;
    Value value;
};

struct QueryResult {
    ErrorStatus status = ErrorStatus::NoError;  // of the first binding that failed
    int errorIndex = 0;                         // of that binding, from 1
};

struct TrapMessage {
    Oid enterprise;
    int genericTrap = kEnterpriseSpecificTrap;
    int specificTrap = 0;
    uint32_t timeStamp = 0;         // hundredths of a second since the agent was set up
    std::vector<Binding> bindings;  // the item with the value that fired the trap; none for a hidden item
};

}  // namespace snmp
