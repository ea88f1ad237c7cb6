#pragma once

#include <string>
#include <vector>

#include "nfguilib/knob/NfMenuBrennFP_Callback.h"
#include "nfguilib/messages/Watched.h"
#include "nfguilib/tools/SpinGear.h"
#include "nfmenuguilib/tree/NfMenuScreen.h"

namespace nfgui {

class CNfMenu;

enum class MenuKey { Left = 0, Right = 1, Up = 2, Down = 3 };
enum class MenuDisplayMode { List = 0, FullScreen = 1 };
enum class MenuNotice { SelectionChanged = 443211, AudioSelectionChanged = 23948 };

// The page of the engine that an item mirrors, and the display that goes with it; -1 for none.
struct CNfMenuLocation {
    int pageRow = -1;
    int pageColumn = -1;
    int displayIndex = -1;
};

// An entry of the menu: a line in the menu that holds it and, when it can be entered, a menu of its own. Tree and
// window know items only through these operations. All is for the GUI thread.
//
//     class CHello : public CNfMenuBase {
//         void Paint() override { PaintLine({.text = MakeTitle("Hello|Hi"), .kind = MenuLineKind::Action}); }
//         void OnRight() override { GetOwnerMenu()->ShowHint("Hello yourself"); }
//     };
class CNfMenuBase : public CWatchable {
public:
    virtual ~CNfMenuBase() = default;

    // --- What it is --------------------------------------------------------------------------------------------------
    virtual bool IsSelectable() const { return true; }  // it can take the focus
    virtual bool IsLabel() const { return false; }      // a text, which takes it only where it can't be read otherwise
    virtual bool IsSubMenu() { return false; }          // Right and Press enter it, instead of being handed to it
    virtual CStringAbbr GetTitle() const { return {}; }
    virtual std::string GetClassName() const { return "CNfMenuBase"; }
    virtual std::string GetName() const { return {}; }

    // --- As a menu ---------------------------------------------------------------------------------------------------
    virtual void OnEnter() {}
    virtual void OnLeave() {}
    virtual bool LeavesOthersOnEnter() const { return true; }  // those that are not on the way to it
    virtual MenuDisplayMode GetDisplayMode() const { return MenuDisplayMode::List; }
    virtual bool ShowsTitleLine() const { return true; }
    virtual bool LeftClosesHint() const { return true; }
    virtual int GetChildCount() const { return 0; }
    virtual CNfMenuBase* GetChild(int /*index*/) const { return nullptr; }  // null out of range
    virtual void RefreshChildren();
    virtual int GetFocusIndex() const { return focusIndex_; }
    virtual void SetFocusIndex(int index) { focusIndex_ = index; }
    // For a menu that scrolls through more than its children.
    virtual bool GetScrollRange(int& /*first*/, int& /*total*/) const { return false; }
    virtual bool TakeRedrawRequest() { return false; }
    virtual int TakeFocusRequest() { return -1; }
    virtual int OnChildNotify(CNfMenuBase& /*sender*/, MenuNotice /*notice*/, int /*first*/, int /*second*/) {
        return 0;
    }

    // --- As a line ---------------------------------------------------------------------------------------------------
    virtual void AttachLine(CNfMenuLine* line) { line_ = line; }
    virtual void DetachLine() { line_ = nullptr; }
    virtual CNfMenuLine* GetLine() const { return line_; }
    virtual void SetFocused(bool focused);
    virtual void Refresh();  // calls OnShow or OnHide when a line has come or gone, then paints
    virtual void OnShow() {}
    virtual void OnHide() {}  // it loses the focus with its line, without OnFocusChanged
    virtual void OnFocusChanged(bool /*focused*/) {}
    virtual void Paint() {}
    bool IsShown() const { return isShown_; }
    bool IsFocused() const { return isFocused_; }

    // --- Keys. A handler that enters or leaves a menu may be deleted by that -----------------------------------------
    virtual bool MenuHandlesKey(MenuKey /*key*/) { return true; }  // false hands Left, Up or Down to the item
    virtual bool PressGoesBack() const { return false; }
    virtual void OnLeft() {}
    virtual void OnRight() {}
    virtual void OnUp() {}
    virtual void OnDown() {}
    virtual void OnPress() {}
    virtual void Turn(int steps, bool geared);
    virtual void OnTurn(int /*steps*/) {}  // after the gear, which may leave 0
    virtual MenuWheelMode GetWheelMode() const { return MenuWheelMode::Accelerated; }
    virtual int GetGearRatio() const { return 3; }  // detents for one step

    // --- Its place in the tree ---------------------------------------------------------------------------------------
    CNfMenu* GetOwnerMenu() const { return ownerMenu_; }  // never null while it is shown or entered
    void SetOwnerMenu(CNfMenu* menu) { ownerMenu_ = menu; }
    virtual CNfMenuBase* GetParent() const { return parent_; }
    void AttachToParent(CNfMenuBase& parent);  // a second one makes it shared
    virtual CNfMenuBase* GetNotifyTarget() const { return notifyTarget_ ? notifyTarget_ : GetParent(); }
    void SetNotifyTarget(CNfMenuBase* target) { notifyTarget_ = target; }

    // A shared item has no parent: the way back leads to the menu from which it was entered.
    virtual bool IsShared() const { return isShared_; }
    void SetShared();
    CNfMenuBase* GetReturnTarget() const;  // that menu; null when there is none, or it has been deleted

    CNfMenuLocation location;
    int lineStyle = 0;  // the style index of the items that have no parameter to take it from

protected:
    void PaintLine(CNfMenuLineContent content) const;  // fills in `focused`; nothing without a line

private:
    friend class CNfMenu;

    CNfMenu* ownerMenu_ = nullptr;
    Watched<CNfMenuBase> parent_;
    CNfMenuBase* notifyTarget_ = nullptr;
    std::vector<Watched<CNfMenuBase>> returnTargets_;  // the latest last
    CNfMenuLine* line_ = nullptr;
    int scrollPosition_ = 0;  // the entry on the first line of the list
    int focusIndex_ = 0;
    bool isShown_ = false;
    bool isFocused_ = false;
    bool isShared_ = false;
    CSpinGear gear_;
};

// A line that the focus passes over: a gap between groups, or a label.
class CNfMenuSpacer : public CNfMenuBase {
public:
    bool IsSelectable() const override { return false; }
    void Paint() override { PaintLine({.text = text, .dark = true}); }

    CStringAbbr text;
};

}  // namespace nfgui
