#include "snmp/items/MibwrightItem.h"

#include <string_view>

namespace snmp {
namespace {

constexpr std::string_view kAnyValue = "**any**";

}  // namespace

void CMibwright_Item::Finish(const ItemGlobals& globals) {
    fullOid = JoinOids(globals.root, ownOid);
    for (CMibwright_Item_Trap& trap : traps) {
        trap.item = this;
        trap.enterprise = globals.flatTraps ? globals.trapRoot : JoinOids(globals.trapRoot, ownOid);
        if (trap.deviceTitle.empty()) trap.deviceTitle = humanPath;
    }
}

void CMibwright_Item::SetValue(int32_t newValue, CTrapReceiver& receiver) {
    if (isText) return;
    integer = newValue;
    for (const CMibwright_Item_Trap& trap : traps) {
        if (trap.valueText == kAnyValue || trap.value == integer) receiver.OnTrap(trap);
    }
}

void CMibwright_Item::SetText(const std::string& newText, CTrapReceiver& receiver) {
    if (!isText) return;
    text = newText;
    for (const CMibwright_Item_Trap& trap : traps) {
        if (trap.valueText == kAnyValue || trap.valueText == text) receiver.OnTrap(trap);
    }
}

Value CMibwright_Item::GetValue() const {
    if (!IsAnswerable()) return {};
    return isText ? Value(text) : Value(integer);
}

}  // namespace snmp
