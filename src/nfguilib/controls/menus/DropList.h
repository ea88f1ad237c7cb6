#pragma once

#include "nfguilib/controls/buttons/ButtonFace.h"
#include "nfguilib/controls/menus/DropListMenu.h"

namespace nfgui {

struct CDropListParams : CUiControlParams {
    bool stepMode = false;    // a click moves to the next entry, instead of opening the menu
    CStringAbbr placeholder;  // shown while no entry is current
    bool grayPlaceholder = false;
    CWindowMessageCallback* altTarget = nullptr;  // without a notify target
    bool noArrowArea = false;
    bool wheelSteps = true;
    int reference = 0;  // for highlightDifferent

    int menuRows = 5;
    int minRowHeight = 20;
    int maxRowHeight = 30;
    int minMenuWidth = 0;  // 0: no limit
    int maxMenuWidth = 0;
    int menuScrollBarWidth = 0;  // 0: automatic
    Element menuFrameElement = Element::Default;
    bool openUpward = false;
    bool noOpenOnPress = false;
    bool focusRing = false;  // with the focus it shows one, and takes keys: Up, Down, and Return or Space as a click
    Size handoff = {4, 4};   // a press that stays within this box is not handed to the menu
};

// A face that shows the current entry, and a menu under it to choose another.
//
// Reports CN_SELECTED (value: the index; data: the CDropListItem), CN_CLICKED, CN_RCLICK, and CN_WHEEL, to which true
// keeps the selection.
class CDropList : public CUiControlBase {
public:
    ~CDropList() override;

    void Create(const CDropListParams& params);
    void Destroy() override;
    void Close() { Destroy(); }
    bool Redraw() override;

    CDropListItemList& GetEntries() { return *entries_; }
    void UpdateSelection(bool present);  // after the entries were changed; reports nothing
    void SelectIndex(int index);         // draws and reports a change
    void Step(bool wrap, int step);

    CDropListItem* GetCurrentItem() const { return entries_->GetCurrentItem(); }
    int GetCurrentIndex() const { return entries_->GetCurrentIndex(); }
    int GetCurrentValue(int otherwise) const { return GetCurrentItem() ? GetCurrentItem()->value : otherwise; }
    void SetReferenceValue(int value) { params_.reference = value; }
    void SetHighlightDifferent(bool on) { params_.highlightDifferent = on; }
    void SetOnLook(bool on) { SetFlag(DrawFlag::kOn, on); }  // to catch the eye
    CDropListParams& GetControlParams() { return params_; }

    void Open(uint32_t autoCloseMs = 0);
    void ScrollAutoOpen(int lines, uint32_t autoCloseMs);  // for a knob: steps, and shows the menu for a while
    CDropListMenu& GetMenu() { return menu_; }
    const CStringAbbr& GetShownText() const { return face_.GetTextParams().text; }

    bool OnControlNotify(CControlNotify& notify) override;

    // --- Idle: no program switches these on --------------------------------------------------------------------------
    void SetEntries(CDropListItemList* entries);  // the owner's, which must outlive the control; null: its own

protected:
    bool OnMessage(const WindowMessage& message) override;

private:
    void CreateFace();
    void ChooseText(CButtonFaceParams& face) const;
    bool IsStepArmed() const;
    int NextSelectableIndex() const;
    Element GetMenuFrameElement() const;
    CDropListMenuParams MakeMenuParams(uint32_t autoCloseMs);
    void PlaceMenu(CDropListMenuParams& menu) const;

    void OnPress(const WindowMessage& message);
    void OnMove(Point point);
    void OnRelease(Point point, bool isLeft);
    bool OnWheel(const WindowMessage& message);
    bool OnKeyDown(int key);
    void OnSetting(const WindowMessage& message);
    void SetFlag(uint32_t flag, bool on);  // shows a change
    void Refresh(bool present);
    void ReportSelection();

    CDropListParams params_;
    CDropListItemList ownEntries_;
    CDropListItemList* entries_ = &ownEntries_;
    CButtonFace face_;
    CDropListMenu menu_;
    Point pressPoint_;
    PointerType pressDevice_ = PointerType::Unknown;
    bool isRightPressed_ = false;
};

}  // namespace nfgui
