#include "nfmenuguilib/items/NfMenuItemSelector.h"

#include "newframeworklib/texts/NfTitle.h"
#include "nfguilib/controls/selector/SelectorItemList.h"
#include "nfguipages/base/VoDivSelectorUserdata.h"
#include "nfmenuguilib/items/NfMenuChoices.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

class CNfMenuItemSelectorSubItem : public CNfMenuChoiceLine {
public:
    CNfMenuItemSelectorSubItem(CNfMenuItemSelector& selector, int index) : selector_(selector), index_(index) {}

    void Paint() override {
        const CSelectorItem* const entry = GetEntry();
        if (!entry) return PaintLine({});
        PaintLine({.text = entry->text,
                   .kind = MenuLineKind::Check,
                   .ticked = index_ == selector_.GetSelectedIndex(),
                   .inactive = entry->disabled,
                   .hintWhenCut = true});
    }

    void OnRight() override {
        if (const CSelectorItem* const entry = GetEntry(); entry && !entry->disabled) selector_.Select(index_);
    }

private:
    const CSelectorItem* GetEntry() const { return selector_.list_ ? selector_.list_->GetItem(index_) : nullptr; }

    CNfMenuItemSelector& selector_;
    const int index_;
};

CNfMenuItemSelector::CNfMenuItemSelector() : title_(MakeTitle("*Title Not Set*")) {}

CNfMenuItemSelector::CNfMenuItemSelector(const CStringAbbr& title, int style) : title_(title) {
    lineStyle = style;
}

void CNfMenuItemSelector::SetList(CSelectorItemList* list) {
    list_ = list;
    Refresh();
}

int CNfMenuItemSelector::GetEntryCount() const {
    return list_ ? static_cast<int>(list_->items.size()) : 0;
}

int CNfMenuItemSelector::GetSelectedIndex() const {
    return list_ && list_->GetSelectedItem() ? list_->GetCurrentState()->index : -1;
}

void CNfMenuItemSelector::OnEnter() {
    ClearChildren();
    for (int index = 0; index < GetEntryCount(); ++index) Add<CNfMenuItemSelectorSubItem>(*this, index);
    SetFocusIndex(GetSelectedIndex());
    builtFrom_ = list_;
}

void CNfMenuItemSelector::Refresh() {
    if (IsCurrentMenu()) {
        if (list_ != builtFrom_ || GetEntryCount() != GetChildCount()) OnEnter();
        GetOwnerMenu()->StepFocus(0);
    }
    CNfMenuPage::Refresh();
}

void CNfMenuItemSelector::Paint() {
    const CSelectorItem* const entry = list_ ? list_->GetSelectedItem() : nullptr;
    PaintLine({.text = entry ? entry->text : MakeTitle(list_ ? "Invalid Item|Invalid" : "SSS Invalid"),
               .kind = MenuLineKind::Selector,
               .invalid = !entry,
               .styleIndex = lineStyle});
}

void CNfMenuItemSelector::OnTurn(int steps) {
    if (!IsTurnMeant()) return;
    const auto isGrey = [this](int index) { return list_->GetItem(index)->disabled; };
    if (const auto index = StepThroughChoices(GetSelectedIndex(), steps, GetEntryCount(), isGrey)) Select(*index);
}

void CNfMenuItemSelector::Select(int index) {
    CSelectorState* const state = list_->GetCurrentState();
    if (!state) return;
    state->index = index;
    SetFocusIndex(index);
    const Watched self(this);
    NotifyChanged();
    if (self) Refresh();
}

void CNfMenuItemSelector::NotifyChanged() {
    if (ties_ && list_) ties_->Store(*list_);
    if (CNfMenuBase* const target = GetNotifyTarget()) target->OnChildNotify(*this, MenuNotice::SelectionChanged, 0, 0);
}

}  // namespace nfgui
