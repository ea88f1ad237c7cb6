#pragma once

#include <span>

#include "snmp/agent/Messages.h"

namespace platform {
class CEvent;
}

// The agent's interface for an SNMP service, which calls all of it on one thread. See CMibwrightMain.
#pragma GCC visibility push(default)
extern "C" {

// True also without an item file; the region is empty then. The event lives until SnmpExtensionClose.
bool SnmpExtensionInit(platform::CEvent*& trapEvent, snmp::Oid& region);
// False unless the agent is set up.
bool SnmpExtensionQuery(snmp::PduType type, std::span<snmp::Binding> bindings, snmp::QueryResult& result);
// After the trap event, call it until it returns false.
bool SnmpExtensionTrap(snmp::TrapMessage& trap);
void SnmpExtensionClose();
}
#pragma GCC visibility pop
