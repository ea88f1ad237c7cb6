#pragma once

#include "nfmenuguilib/tree/NfMenuPage.h"

namespace nfgui {

class CVoDivSelectorUserdataMgr;
struct CSelectorItemList;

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

    int GetEntryCount() const;
    int GetSelectedIndex() const;  // -1 without one
    void Select(int index);

    const CStringAbbr title_;
    CSelectorItemList* list_ = nullptr;
    const CSelectorItemList* builtFrom_ = nullptr;  // only compared
    const CVoDivSelectorUserdataMgr* ties_ = nullptr;
};

}  // namespace nfgui
