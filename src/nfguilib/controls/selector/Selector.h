#pragma once

#include "nfguilib/controls/selector/SelectorForms.h"

namespace nfgui {

// The value of both is the item's, the second value its index.
constexpr NotifyKind CN_SELECTIONSET{22};   // by the program
constexpr NotifyKind CN_SELECTIONMADE{23};  // by the operator

// One choice out of an item list, as a grid of buttons, a list or a drop list: whichever suits its rectangle.
//
//     params.rect = area;
//     choices.params = &params;
//     selector.Update(choices, true);  // whenever items, rectangle or selection may have changed
//
// It reports each selection once, and with the same two values CN_ITEMCLICK from a list and CN_HELP for an item.
class CSelector : public CUiControlBase {
public:
    ~CSelector() override { Destroy(); }

    void Update(CSelectorItemList& list, bool present);  // the list must live until the next one, or Close
    void SetSelection(int index, bool present, NotifyKind report = CN_SELECTIONMADE);  // as the user's choice
    void Step(int delta, bool present);  // as the wheel does: positive is towards the first
    void Close() { Destroy(); }
    void Destroy() override;

    SelectorMode GetMode() const { return mode_; }
    bool OnControlNotify(CControlNotify& notify) override;

    CSelectorParams defaultParams;  // for a list without a record of its own
    bool forceLocked = false;       // whatever the list's state says
    bool forceGrayed = false;

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    void Reposition();  // to the rectangle that the record has now; Update does it too

protected:
    bool HelpHitTest(Point inControl, COnlineHelpContent& help) override;

private:
    const CSelectorParams& GetSelectorParams() const { return list_->params ? *list_->params : defaultParams; }
    int GetIndex() const;
    SelectorMode ChooseMode();
    void Build(bool haveItemsChanged);
    void OnButtonNotify(const CControlNotify& notify);
    bool ReportItem(NotifyKind kind, int index, MessageData data = {});

    CSelectorItemList* list_ = nullptr;
    std::vector<CSelectorItem> items_;  // as they are shown
    SelectorMode mode_ = SelectorMode::None;
    std::unique_ptr<CSelectorForm> form_;
    int lastNotifiedIndex_ = -1;
};

}  // namespace nfgui
