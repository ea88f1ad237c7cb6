#pragma once

#include <optional>
#include <string>
#include <vector>

#include "nfmenuguilib/tree/NfMenuCallback.h"

namespace nfgui {

struct CNfMenuSetup {
    CNfMenuScreen* display = nullptr;
    CNfMenuBase* root = nullptr;  // lives as long as the tree is used
    CNfMenuCallback* callback = nullptr;
    // Hidden key sequences: Left, Right, Up, Down and Press by their initials.
    std::vector<std::string> gestures = {"UDRUDRDUURDDRUUD", "RRDLDRRUULDRRDLU"};
    bool directWheel = true;  // a turn changes a value without entering its item first
};

// Drives a tree of items on a screen: it turns keys into navigation, and lends the screen's lines to the visible
// children of the current menu. It owns no item and only watches them, so any but the root may be deleted at any time.
// Before Setup, all operations do nothing. GUI thread only.
class CNfMenu final : public CNfMenuBrennFP_Callback {
public:
    void Setup(const CNfMenuSetup& setup);  // the root becomes current; nothing is drawn yet

    // --- Drawing -----------------------------------------------------------------------------------------------------
    void Redraw(bool refreshAll = false);  // refreshAll: the lines also drop their cached pictures
    void ApplyRequests();                  // of the current menu, for the focus and a redraw
    // Off while a full-screen menu is shown: lines paint nothing, and the next Redraw hides the scroll bar.
    void SetDrawingEnabled(bool enabled) { isDrawingEnabled_ = enabled; }
    bool IsDrawingEnabled() const { return isDrawingEnabled_; }
    void ShowHint(const std::string& text, const CNfMenuHintOptions& options = {});  // at the focused line, if any
    void DismissHint();

    int GetListLineCount() const;    // the screen's lines, less a fixed header
    int GetLinesBelowTitle() const;  // less the title, fixed or not

    // --- Navigation --------------------------------------------------------------------------------------------------
    // To the first selectable child from that index on: backwards for a negative direction, else forwards. Redraws.
    void MoveFocus(int index, int direction);
    void StepFocus(int delta);
    void SetFocusedItem(CNfMenuBase* item);  // draws nothing

    // Both leave the menus that are not on the way to the new one, which may delete their children.
    void Enter(CNfMenuBase& item);   // the root: all ways back from shared items are forgotten too
    void GoBack(CNfMenuBase& item);  // to the menu that holds the item, with the focus on it

    CNfMenuBase* GetCurrentMenu() const;
    CNfMenuBase* GetFocusedItem() const { return focused_; }
    void SetDirectWheel(bool on) { setup_.directWheel = on; }
    bool IsDirectWheel() const { return setup_.directWheel; }

    // These follow parents only, and the item itself counts.
    static bool IsAncestorOrSelf(const CNfMenuBase* menu, const CNfMenuBase* item);
    static bool HasNamedAncestor(const CNfMenuBase* item, const std::string& name);
    static bool HasClassAncestor(const CNfMenuBase* item, const std::string& className);

    // --- The knob ----------------------------------------------------------------------------------------------------
    void OnKnobLeft() override;
    void OnKnobRight() override;
    void OnKnobUp() override;
    void OnKnobDown() override;
    void OnKnobPress() override;
    void OnKnobTurn(int steps, bool geared) override;
    MenuWheelMode GetWheelMode() override;
    int GetRepeatInterval() override;
    bool GetIndicatorState() override;

private:
    using WatchedItems = std::vector<Watched<CNfMenuBase>>;

    bool IsSetUp() const { return setup_.root != nullptr; }
    void Report(MenuEvent event, CNfMenuBase* item);

    // The entries of the list are the children and, on a small screen, the title before them.
    bool HasHeader() const;
    bool HasTitleEntry() const;
    int GetEntryCount() const;
    CNfMenuBase* GetEntry(int index);
    int GetContextLineCount() const;  // that stay in view above and below the focus
    void ScrollToFocus();
    void ShowScrollBar();
    void HandOutLines(bool refreshAll);
    WatchedItems DetachLines();  // returns who had one
    static void RefreshEach(const WatchedItems& items);
    bool CanTakeFocus(int index) const;
    bool IsOutOfReach(int label) const;
    std::optional<int> FindSelectable(int index, int step) const;

    void MakeCurrent(CNfMenuBase& item);
    void RecordEntered(CNfMenuBase& item);
    void LeaveUpToCurrent();
    bool MustStayEntered(const CNfMenuBase& item) const;

    bool AdmitKey(char letter);
    bool CanGoBack() const;
    bool EnterFocused();

    CNfMenuSetup setup_;
    Watched<CNfMenuBase> current_;
    Watched<CNfMenuBase> focused_;
    WatchedItems entered_;      // the outermost first
    WatchedItems sharedOnWay_;  // those that have a return target
    WatchedItems lineHolders_;  // which may no longer be children of the current menu
    CNfMenuSpacer titleSpacer_;
    std::string keyHistory_;  // the newest last
    bool isDrawingEnabled_ = true;
};

}  // namespace nfgui
