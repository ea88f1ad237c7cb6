#include "nfguipages/base/VoDivSelectorUserdata.h"

#include <algorithm>

#include "newframeworklib/settings/VirtualPreset.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "nfguilib/controls/selector/SelectorItemList.h"

namespace nfgui {

void CVoDivSelectorUserdata::Store() const {
    const CSelectorItem* const chosen = list_->GetSelectedItemOfState(state_);
    CVirtualPreset_item::SetValue(item_, chosen ? chosen->text.GetIdentifier() : "");
}

void CVoDivSelectorUserdata::Load() const {
    const std::string stored = CVirtualPreset_item::GetValueText(item_);
    const auto found = std::ranges::find_if(
        list_->items, [&](const CSelectorItem& entry) { return EqualNoCase(entry.text.GetIdentifier(), stored); });
    if (found != list_->items.end()) list_->states.at(state_).index = static_cast<int>(found - list_->items.begin());
}

bool CVoDivSelectorUserdata::IsCurrent() const {
    return list_->GetCurrentState() == list_->states.data() + state_;
}

void CVoDivSelectorUserdataMgr::Bind(CSelectorItemList& list, const std::string& key,
                                     CVirtualPreset_SectionContainer* section) {
    Unbind(list);
    if (!section) return;
    const int count = static_cast<int>(list.states.size());
    for (int state = 0; state < count; ++state) {
        const std::string itemKey = GetKey(key, state, count);
        const bool isStored = section->FindItem(itemKey.c_str()) != nullptr;
        const auto& tie = ties_.emplace_back(list, state, section->FindOrAddItem(itemKey.c_str()));
        isStored ? tie.Load() : tie.Store();
    }
}

void CVoDivSelectorUserdataMgr::Unbind(const CSelectorItemList& list) {
    std::erase_if(ties_, [&](const CVoDivSelectorUserdata& tie) { return tie.Serves(list); });
}

void CVoDivSelectorUserdataMgr::Store(const CSelectorItemList& list) const {
    for (const CVoDivSelectorUserdata& tie : ties_) {
        if (tie.Serves(list) && tie.IsCurrent()) tie.Store();
    }
}

void CVoDivSelectorUserdataMgr::StoreAll() const {
    for (const CVoDivSelectorUserdata& tie : ties_) {
        if (tie.IsCurrent()) tie.Store();
    }
}

std::string CVoDivSelectorUserdataMgr::GetKey(const std::string& key, int state, int stateCount) {
    return stateCount < 2 ? key : FormatString("%s_mem%i", key.c_str(), state);
}

}  // namespace nfgui
