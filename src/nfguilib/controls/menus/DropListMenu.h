#pragma once

#include <optional>
#include <vector>

#include "nfguilib/controls/menus/DropListMenuItem.h"
#include "nfguilib/controls/menus/DropListMenuParams.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/controls/scrolling/SwipeScroll.h"
#include "nfguilib/physical/PhysicalWindow.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {

// A list of entries in a window of its own. The entry under the pointer is the current one, and a release chooses it.
// So do Return and Space, and Up and Down change it, unless the menu closes by itself: then a knob works it.
//
// The owner gets CN_SELECTED (value: the index; userData: the entry's value; data: the CDropListItem), and
// CN_PRESSCANCEL whenever the menu has closed. It may delete the menu in either.
class CDropListMenu : public CWindowMessageCallback,
                      private CSwipeScroll_Callback,
                      private CPhysicalWindowMessageCallbackOverride {
public:
    CDropListMenu();
    ~CDropListMenu() override;

    // Completes the record's heights and rows for its monitor, and tells where the menu would leave that.
    static OffMonitorEdges Place(CDropListMenuParams& params);

    void Open(const CDropListMenuParams& params);  // nothing while it is open
    void Close();
    bool IsOpen() const { return isOpen_; }
    bool HasAutoClose() const { return IsOpen() && window_.GetParams().autoCloseDelayMs != 0; }
    // The press that is still held on that control, if any, goes on in the menu.
    void CaptureHandoff(CVirtualWindow* control, PointerType device);
    void KeepOnForeignPress() { params_.closeOnForeignPress = false; }

    void SetCurrent(int index, bool redraw);
    void EnsureVisible(int index);  // with a neighbour on each side
    void Redraw();
    int RowAt(Point inWindow) const;  // -1: none
    Rect GetRowRect(int row) const { return rows_.at(row).rect; }
    int GetFirstVisible() const { return firstVisible_; }
    CPhysicalWindow& GetPhysicalWindow() { return window_; }

    bool OnWindowMessage(const WindowMessage& message) override;
    bool OnControlNotify(CControlNotify& notify) override;

private:
    // The pointer's stay on one entry, which ends in its tooltip.
    struct Rest {
        Point position;
        platform::TickMs sinceTick = 0;
        int row = -1;
        unsigned buttons = 0;
        bool isToolTipDue = false;
    };

    static void Layout(CDropListMenuParams& params);
    void Build();
    int CreateScrollBar();  // returns the width that it takes from the rows
    void OnClosed();
    void ScrollTo(int firstVisible);
    CDropListItem* EntryAt(Point inWindow) const;

    bool OnWindowMessageFirst(const WindowMessage& message) override;
    void OnMouseMove(Point point);
    void OnPress(Point point, unsigned button);
    void OnRelease(Point point);
    void OnTimer(int timerId);
    bool OnKeyDown(int key);
    bool OnCharacter(int character);
    void HoverAt(Point point);
    void Choose(CDropListItem& entry);
    void UpdateToolTip();
    bool IsSettled() const;

    int GetSwipePos() override { return firstVisible_; }
    void SetSwipePos(int position) override { ScrollTo(position); }
    bool IsSwipeHeld() override { return isHeld_; }
    bool CanSwipe() override { return params_.rows < params_.entries->GetCount(); }

    CDropListMenuParams params_;
    Watched<CWindowMessageCallback> owner_;
    Watched<CVirtualWindowManager> ownerManager_;
    CPhysicalWindow window_;
    CVirtualWindowManager manager_;
    std::unique_ptr<CScrollBarControl> scrollBar_;
    CSwipeScroll swipe_;
    std::vector<CDropListMenuItem> rows_;
    bool isOpen_ = false;
    bool hasIconColumn_ = false;
    int currentIndex_ = -1;
    int firstVisible_ = 0;

    platform::TickMs openingTick_ = 0;
    unsigned buttonsAtOpening_ = 0;
    std::optional<Point> firstCursor_;
    bool isJitterOver_ = false;
    bool isHeld_ = false;  // a press on the rows, or one that was handed over, is still down
    bool wasOverRow_ = false;
    bool isChosen_ = false;       // it only waits to close
    bool isChoiceKeyed_ = false;  // the key is down whose character will choose
    Rest rest_;
};

}  // namespace nfgui
