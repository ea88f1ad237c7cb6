#include "nfgpio/actions/NfGpiActionList.h"

#include "newframeworklib/tree/NfBuilder.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfgpio/actions/ActionKinds.h"

namespace nfgpio {

CNfGpiAction& CNfGpiActionList::AddAction(std::unique_ptr<CNfGpiAction> action) {
    action->Attach();
    return *actions_.emplace_back(std::move(action));
}

void CNfGpiActionList::AddDisableAction() {
    AddAction(std::make_unique<CNfGpiAction>("disable"));
}

CNfGpiAction_Parameter& CNfGpiActionList::AddParameterAction(CNfParameter& target) {
    return static_cast<CNfGpiAction_Parameter&>(AddAction(std::make_unique<CNfGpiAction_Parameter>(target)));
}

void CNfGpiActionList::AddPresetActions(std::span<const CNfBuilderContext> contexts, CNfBuilder& builder,
                                        bool prefixInstance) {
    const CStringAbbr ending = MakeTitle("Preset|Pst");
    for (const CNfBuilderContext& context : contexts) {
        const CStringAbbr &instance = context.instanceTitle.first, &core = context.coreTitle.first;
        const CStringAbbr place = prefixInstance ? CStringAbbr::StringAbbrCat(instance, &core, ": ") : core;
        AddAction(std::make_unique<CNfGpiAction_Preset>(
            FormatString("gpi_%s_%s_preset", instance.GetIdentifier().c_str(), core.GetIdentifier().c_str()),
            CStringAbbr::StringAbbrCat(place, &ending, " "), builder, context.instance, context.core));
    }
}

CNfGpiAction* CNfGpiActionList::GetItem(int index) const {
    return index >= 0 && index < GetCount() ? actions_[index].get() : nullptr;
}

}  // namespace nfgpio
