#include "nfguipages/window/header/PriorityRow.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/base/VoDivPageHost.h"
#include "nfguipages/window/WindowContext.h"

namespace nfgui {

CPriorityRow::CPriorityRow(CWindowContext& context, CPageLayout& layout, const std::vector<CNfParameter*>& parameters,
                           bool isForLockedWindow, int tag) {
    for (CNfParameter* const parameter : parameters) {
        if (!isForLockedWindow || parameter->controlType == nftext) parameters_.Add(parameter);
    }
    const std::string section = isForLockedWindow ? "PrioritySelectorLocked" : "PrioritySelector";
    for (int i = 0; i < std::min(context.params.prioritySelectorCount, parameters_.GetCount()); ++i) {
        selectors_.emplace_back().Init({.layout = &layout,
                                        .parameters = &parameters_,
                                        .settings = &context.pageSettings,
                                        .callback = context.pageHost,
                                        .section = context.GetSection(section + std::to_string(i)),
                                        .index = i,
                                        .listNumber = isForLockedWindow,
                                        .tag = tag});
    }
}

CVoDivPrioritySelector* CPriorityRow::GetSelector(int index) {
    return index >= 0 && index < GetCount() ? &selectors_[index] : nullptr;
}

int CPriorityRow::FindOwner(const CPageLayoutItem& item) const {
    for (int i = 0; i < GetCount(); ++i) {
        if (selectors_[i].Owns(item)) return i;
    }
    return -1;
}

void CPriorityRow::Place(const std::vector<Rect>& cells) {
    const bool hasMoreThanShown = parameters_.GetCount() > std::ssize(cells);
    for (size_t i = 0; i < selectors_.size(); ++i) {
        selectors_[i].Place(i < cells.size() ? cells[i] : Rect{}, hasMoreThanShown);
        selectors_[i].SetEnabled(i < cells.size());  // draws, so not while it stands in its old place
    }
}

}  // namespace nfgui
