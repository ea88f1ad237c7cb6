#pragma once

#include <memory>
#include <span>
#include <vector>

#include "nfgpio/actions/NfGpiAction.h"

class CNfBuilder;
struct CNfBuilderContext;

namespace nfgpio {

class CNfGpiAction_Parameter;

// What the "Function" of one input or event offers. Filled while the tree is declared; an action's position is the
// value of its item.
class CNfGpiActionList {
public:
    CNfGpiAction& AddAction(std::unique_ptr<CNfGpiAction> action);
    void AddDisableAction();
    CNfGpiAction_Parameter& AddParameterAction(CNfParameter& target);
    void AddPresetActions(std::span<const CNfBuilderContext> contexts, CNfBuilder& builder, bool prefixInstance);

    int GetCount() const { return static_cast<int>(actions_.size()); }
    CNfGpiAction* GetItem(int index) const;  // null outside the list
    auto begin() const { return actions_.begin(); }
    auto end() const { return actions_.end(); }

private:
    std::vector<std::unique_ptr<CNfGpiAction>> actions_;
};

}  // namespace nfgpio
