#pragma once

#include <cstdint>
#include <string>
#include <variant>
#include <vector>

#include "snmp/items/Oid.h"

namespace snmp {

// None, INTEGER or OCTET STRING.
using Value = std::variant<std::monostate, int32_t, std::string>;

struct CMibwright_Item;

// A value of an item that sends a trap, each time that the item is set to it.
struct CMibwright_Item_Trap {
    int32_t value = 0;
    std::string valueText;  // "**any**" matches every value
    std::string deviceTitle;
    int32_t specificId = 1;
    Oid enterprise;
    const CMibwright_Item* item = nullptr;
};

class CTrapReceiver {
public:
    // The trap's item already holds the value that fired it.
    virtual void OnTrap(const CMibwright_Item_Trap& trap) = 0;

protected:
    ~CTrapReceiver() = default;
};

// What the item file says for all items.
struct ItemGlobals {
    Oid root;
    Oid trapRoot;
    bool flatTraps = false;  // a trap's enterprise is the trap root alone, without the item's own OID
};

// One published object. It must not move after Finish, since its traps point to it.
struct CMibwright_Item {
    void Finish(const ItemGlobals& globals);

    // Each is ignored by an item of the other type.
    void SetValue(int32_t newValue, CTrapReceiver& receiver);
    void SetText(const std::string& newText, CTrapReceiver& receiver);

    bool IsAnswerable() const { return isInternal || isValid; }
    bool IsHidden() const { return ownOid.empty(); }  // it only sends traps
    Value GetValue() const;                           // none unless it is answerable

    std::string humanPath;  // the engine's name of the value
    std::string deviceTitle;
    bool isText = false;
    bool isInternal = false;  // shows a state of the agent's link, not a value of the engine
    Oid ownOid, fullOid;
    std::vector<CMibwright_Item_Trap> traps;

    // These change while the link runs, under its value lock.
    int32_t integer = -1;
    std::string text;
    bool isValid = false;
};

}  // namespace snmp
