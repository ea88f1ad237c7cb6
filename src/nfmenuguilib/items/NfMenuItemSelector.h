#pragma once

#include <functional>
#include <optional>

#include "nfmenuguilib/tree/NfMenuPage.h"

namespace nfgui {

class CVoDivSelectorUserdataMgr;
struct CSelectorItemList;

// Where so many steps lead from the current one of `count` choices, or from before the first or behind the last when
// that is -1. Grey choices are jumped over; none when there is no step, or it leads off the list.
std::optional<int> StepThroughChoices(int current, int steps, int count, const std::function<bool(int)>& isGrey);

// The current entry of one of the GUI's selector lists, and inside it the list. After each change by the operator, its
// notify target gets MenuNotice::SelectionChanged.
class CNfMenuItemSelector : public CNfMenuPage {
public:
    CNfMenuItemSelector();
    explicit CNfMenuItemSelector(const CStringAbbr& title, int style = 0);

    void SetList(CSelectorItemList* list);  // not owned; may be null
    CSelectorItemList* GetList() const { return list_; }
    void SetUserdata(const CVoDivSelectorUserdataMgr* ties) { ties_ = ties; }  // which then store each selection
    void NotifyChanged();

    bool IsSubMenu() override { return true; }
    CStringAbbr GetTitle() const override { return title_; }
    void OnEnter() override;
    void Refresh() override;
    void Paint() override;
    void OnTurn(int steps) override;
    MenuWheelMode GetWheelMode() const override { return MenuWheelMode::SlowAccelerated; }
    int GetGearRatio() const override { return 1; }

private:
    friend class CNfMenuItemSelectorSubItem;

    int GetSelectedIndex() const;  // -1 without one
    void Select(int index);

    const CStringAbbr title_;
    CSelectorItemList* list_ = nullptr;
    const CSelectorItemList* builtFrom_ = nullptr;  // only compared
    const CVoDivSelectorUserdataMgr* ties_ = nullptr;
};

}  // namespace nfgui
