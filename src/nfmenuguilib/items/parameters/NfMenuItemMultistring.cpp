#include "nfmenuguilib/items/parameters/NfMenuItemMultistring.h"

#include "newframeworklib/params/NfParameter.h"
#include "nfguipages/items/ParameterTexts.h"
#include "nfmenuguilib/items/NfMenuChoices.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {

class CNfMenuItemMultistringSubItem : public CNfMenuChoiceLine {
public:
    CNfMenuItemMultistringSubItem(CNfMenuItemMultistring& list, int index) : list_(list), index_(index) {}

    std::string GetClassName() const override { return "CNfMenuItemMultistringSubItem"; }
    void OnRight() override { list_.Choose(index_); }

    void Paint() override {
        CNfParameterMultistringItem choice;
        list_.GetParameter().GetMultiString(index_, choice);
        const bool isTicked = choice.Value1 == list_.GetValue();
        PaintLine({.text = choice,
                   .kind = MenuLineKind::Check,
                   .ticked = isTicked,
                   .inactive = choice.grayed || list_.IsInactive(),
                   .modified = list_.ShowsModified() && choice.Value1 != list_.GetStoredValue(),
                   .invalid = isTicked && choice.grayed,
                   .hintWhenCut = true,
                   .styleIndex = list_.GetParameter().lineStyle});
    }

private:
    CNfMenuItemMultistring& list_;
    const int index_;
};

void CNfMenuItemMultistring::OnEnter() {
    CNfMenuItemParameter::OnEnter();
    BuildChoices();
}

void CNfMenuItemMultistring::BuildChoices() {
    ClearChildren();
    const int count = GetParameter().GetMultistringItemCount();
    for (int index = 0; index < count; ++index) Add<CNfMenuItemMultistringSubItem>(*this, index);
    if (const int current = GetParameter().FindMultistringIndex(GetValue()); current >= 0) SetFocusIndex(current);
}

// The engine may replace the choices while they are shown.
void CNfMenuItemMultistring::OnParameterChangedInGui() {
    if (IsCurrentMenu() && GetChildCount() != GetParameter().GetMultistringItemCount()) {
        BuildChoices();
        GetOwnerMenu()->StepFocus(0);
    }
    CNfMenuItemParameter::OnParameterChangedInGui();
}

void CNfMenuItemMultistring::Paint() {
    const CNfMultistringItemPtr choice = GetParameter().GetCurrentMultistringItem();
    CNfMenuLineContent line = DescribeLine(MenuLineKind::Selector);
    line.modified = DiffersFromBackup();
    line.invalid = !GetParameter().IsProtected() && (!choice || choice->grayed);
    line.hintWhenCut = true;
    PaintLine(line);
}

void CNfMenuItemMultistring::OnRight() {
    ExplainInactive(*GetOwnerMenu(), GetParameter(), GetTitle());
}

void CNfMenuItemMultistring::OnTurn(int steps) {
    if (!AcceptsTurn()) return;
    const CNfParameter& parameter = GetParameter();
    const auto isGrey = [&](int index) {
        const CNfMultistringItemPtr choice = parameter.GetMultistringItem(index);
        return !choice || choice->grayed;
    };
    const int current = parameter.FindMultistringIndex(GetValue());
    const std::optional<int> index = StepThroughChoices(current, steps, parameter.GetMultistringItemCount(), isGrey);
    if (!index) return;
    Choose(*index);
    if (IsCurrentMenu()) GetOwnerMenu()->MoveFocus(*index, 0);
}

void CNfMenuItemMultistring::Choose(int index) {
    if (!MayChange()) return OnRight();
    const CNfMultistringItemPtr choice = GetParameter().GetMultistringItem(index);
    if (!choice) return;
    if (choice->grayed) return GetOwnerMenu()->ShowHint(GrayReasonOf(*choice));
    SetValue(GetParameter(), choice->Value1);
    CNfMenuItemParameter::OnParameterChangedInGui();
}

}  // namespace nfgui
