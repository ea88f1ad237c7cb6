#include "snmp/module/Exports.h"

#include <memory>
#include <utility>

#include "platform/system/ModulePath.h"
#include "snmp/agent/MibwrightMain.h"

namespace {

std::unique_ptr<snmp::CMibwrightMain> agent;

}  // namespace

bool SnmpExtensionInit(platform::CEvent*& trapEvent, snmp::Oid& region) {
    agent = std::make_unique<snmp::CMibwrightMain>();
    agent->Init(platform::ModulePath());
    trapEvent = &agent->GetTrapEvent();
    region = agent->GetRegion();
    return true;
}

bool SnmpExtensionQuery(snmp::PduType type, std::span<snmp::Binding> bindings, snmp::QueryResult& result) {
    if (!agent) return false;
    result = agent->Query(type, bindings);
    return true;
}

bool SnmpExtensionTrap(snmp::TrapMessage& trap) {
    auto next = agent ? agent->NextTrap() : std::nullopt;
    if (next) trap = std::move(*next);
    return next.has_value();
}

void SnmpExtensionClose() {
    agent.reset();
}
