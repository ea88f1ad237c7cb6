#include "nfmenuguilib/tree/NfMenu.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"

namespace nfgui {
namespace {

constexpr int kLeastLinesForHeader = 7;
constexpr int kLeastLinesForContext = 6;
constexpr size_t kKeyHistoryLength = 63;

void SetOwnerThroughout(CNfMenuBase& item, CNfMenu& menu) {
    item.SetOwnerMenu(&menu);
    for (int index = 0; index < item.GetChildCount(); ++index) {
        if (CNfMenuBase* const child = item.GetChild(index)) SetOwnerThroughout(*child, menu);
    }
}

std::optional<int> FindChild(const CNfMenuBase& menu, const CNfMenuBase* child) {
    for (int index = 0; child && index < menu.GetChildCount(); ++index) {
        if (menu.GetChild(index) == child) return index;
    }
    return std::nullopt;
}

template <class Test>
bool AnyUpFrom(const CNfMenuBase* item, Test test) {
    while (item && !test(*item)) item = item->GetParent();
    return item != nullptr;
}

bool Contains(const std::vector<Watched<CNfMenuBase>>& items, const CNfMenuBase& item) {
    return std::ranges::any_of(items, [&](const CNfMenuBase* each) { return each == &item; });
}

void LogItem(const char* action, const CNfMenuBase& item) {
    DebugPrintf("%s %p (%s)...\n", action, static_cast<const void*>(&item), item.GetTitle().GetLongestText().c_str());
}

}  // namespace

void CNfMenu::Setup(const CNfMenuSetup& setup) {
    setup_ = setup;
    CNfMenuBase& root = *setup_.root;
    SetOwnerThroughout(root, *this);
    current_ = &root;
    const std::optional<int> index = FindSelectable(root.GetFocusIndex(), 1);
    if (index) root.SetFocusIndex(*index);
    SetFocusedItem(index ? root.GetChild(*index) : nullptr);
    keyHistory_.clear();
    RecordEntered(root);
    Report(MenuEvent::BecameCurrent, &root);
}

CNfMenuBase* CNfMenu::GetCurrentMenu() const {
    return current_ ? current_.Get() : setup_.root;
}

void CNfMenu::Report(MenuEvent event, CNfMenuBase* item) {
    if (setup_.callback) setup_.callback->OnMenuEvent(event, *this, item);
}

bool CNfMenu::IsAncestorOrSelf(const CNfMenuBase* menu, const CNfMenuBase* item) {
    return AnyUpFrom(item, [&](const CNfMenuBase& each) { return &each == menu; });
}

bool CNfMenu::HasNamedAncestor(const CNfMenuBase* item, const std::string& name) {
    return AnyUpFrom(item, [&](const CNfMenuBase& each) { return each.GetName() == name; });
}

bool CNfMenu::HasClassAncestor(const CNfMenuBase* item, const std::string& className) {
    return AnyUpFrom(item, [&](const CNfMenuBase& each) { return each.GetClassName() == className; });
}

// --- Drawing ---------------------------------------------------------------------------------------------------------

bool CNfMenu::HasHeader() const {
    return GetCurrentMenu()->ShowsTitleLine() && setup_.display->GetLineCount() >= kLeastLinesForHeader;
}

// Where lines are few, the title is the first entry of the list and scrolls away with it.
bool CNfMenu::HasTitleEntry() const {
    return GetCurrentMenu()->ShowsTitleLine() && !HasHeader();
}

int CNfMenu::GetListLineCount() const {
    return IsSetUp() ? setup_.display->GetLineCount() - HasHeader() : 0;
}

int CNfMenu::GetLinesBelowTitle() const {
    return IsSetUp() ? setup_.display->GetLineCount() - GetCurrentMenu()->ShowsTitleLine() : 0;
}

int CNfMenu::GetEntryCount() const {
    return GetCurrentMenu()->GetChildCount() + HasTitleEntry();
}

CNfMenuBase* CNfMenu::GetEntry(int index) {
    return HasTitleEntry() && index == 0 ? &titleSpacer_ : GetCurrentMenu()->GetChild(index - HasTitleEntry());
}

int CNfMenu::GetContextLineCount() const {
    return setup_.display->GetLineCount() >= kLeastLinesForContext ? 1 : 0;
}

void CNfMenu::ScrollToFocus() {
    CNfMenuBase& menu = *GetCurrentMenu();
    const int lines = GetListLineCount(), context = GetContextLineCount();
    const int focus = menu.GetFocusIndex() + HasTitleEntry();
    const int first = std::min(std::max(menu.scrollPosition_, focus + context + 1 - lines), focus - context);
    menu.scrollPosition_ = std::clamp(first, 0, std::max(GetEntryCount() - lines, 0));
}

void CNfMenu::ShowScrollBar() {
    if (!isDrawingEnabled_) return setup_.display->ClearScrollBar();
    int first = 0, total = 0;
    if (!GetCurrentMenu()->GetScrollRange(first, total)) {
        first = GetCurrentMenu()->scrollPosition_;
        total = GetEntryCount();
    }
    setup_.display->SetScrollRange(first, GetListLineCount(), total);
}

void CNfMenu::Redraw(bool refreshAll) {
    if (!IsSetUp()) return;
    CNfMenuScreen& display = *setup_.display;
    ScrollToFocus();
    ShowScrollBar();
    titleSpacer_.text = GetCurrentMenu()->GetTitle();

    display.BeginPaint();
    if (HasHeader()) display.GetLine(0)->SetContent({.text = titleSpacer_.text});
    WatchedItems affected = DetachLines();
    HandOutLines(refreshAll);
    std::erase_if(affected, [](const CNfMenuBase* item) { return item && item->GetLine(); });
    affected.insert(affected.end(), lineHolders_.begin(), lineHolders_.end());
    RefreshEach(affected);
    display.EndPaint();
}

// Lines without an entry are cleared.
void CNfMenu::HandOutLines(bool refreshAll) {
    for (int row = 0; row < GetListLineCount(); ++row) {
        CNfMenuLine& line = *setup_.display->GetLine(row + HasHeader());
        if (refreshAll) line.ResetBarCache();
        CNfMenuBase* const entry = GetEntry(GetCurrentMenu()->scrollPosition_ + row);
        if (!entry) {
            line.Clear();
            continue;
        }
        entry->SetOwnerMenu(this);
        entry->SetFocused(entry == focused_);
        entry->AttachLine(&line);
        lineHolders_.emplace_back(entry);
    }
}

CNfMenu::WatchedItems CNfMenu::DetachLines() {
    for (CNfMenuBase* const holder : lineHolders_) {
        if (holder) holder->DetachLine();
    }
    return std::exchange(lineHolders_, {});
}

void CNfMenu::RefreshEach(const WatchedItems& items) {
    for (CNfMenuBase* const item : items) {
        if (item) item->Refresh();
    }
}

void CNfMenu::ApplyRequests() {
    if (!IsSetUp()) return;
    if (const int index = GetCurrentMenu()->TakeFocusRequest(); index >= 0) MoveFocus(index, 0);
    if (GetCurrentMenu()->TakeRedrawRequest()) Redraw(true);
}

void CNfMenu::ShowHint(const std::string& text, const CNfMenuHintOptions& options) {
    if (focused_ && focused_->GetLine()) setup_.display->ShowHint(*focused_->GetLine(), text, options);
}

void CNfMenu::DismissHint() {
    if (IsSetUp()) setup_.display->DismissHint();
}

// --- Focus -----------------------------------------------------------------------------------------------------------

bool CNfMenu::CanTakeFocus(int index) const {
    const CNfMenuBase* const child = GetCurrentMenu()->GetChild(index);
    return child && (child->IsSelectable() || (child->IsLabel() && IsOutOfReach(index)));
}

// The list scrolls with the focus, so a label is read from the selectable line below it; at the end of the list, from
// the one above.
bool CNfMenu::IsOutOfReach(int label) const {
    const int lines = GetListLineCount();
    if (GetEntryCount() <= lines) return false;
    const CNfMenuBase& menu = *GetCurrentMenu();
    const auto findDistance = [&](int step) {
        for (int distance = 1; const CNfMenuBase* child = menu.GetChild(label + step * distance); ++distance) {
            if (child->IsSelectable()) return distance;
        }
        return 0;
    };
    const int below = findDistance(1), nearest = below != 0 ? below : findDistance(-1);
    return nearest == 0 || nearest > lines - 1 - GetContextLineCount();
}

std::optional<int> CNfMenu::FindSelectable(int index, int step) const {
    const int count = GetCurrentMenu()->GetChildCount();
    for (index = std::max(std::min(index, count - 1), 0); index >= 0 && index < count; index += step) {
        if (CanTakeFocus(index)) return index;
    }
    return std::nullopt;
}

void CNfMenu::MoveFocus(int index, int direction) {
    if (!IsSetUp()) return;
    CNfMenuBase& menu = *GetCurrentMenu();
    if (!FindChild(menu, focused_)) focused_ = nullptr;  // or the knob would work an item that is not on the screen
    std::optional<int> found = FindSelectable(index, direction < 0 ? -1 : 1);
    if (!found && !focused_) found = FindSelectable(index, direction < 0 ? 1 : -1);

    // At an end of the list, the title and the labels beyond the focus come into view.
    if (direction != 0 && (!found || menu.GetChild(*found) == focused_)) {
        menu.scrollPosition_ = direction < 0 ? 0 : GetEntryCount();
    }
    if (found) {
        menu.SetFocusIndex(*found);
        SetFocusedItem(menu.GetChild(*found));
    }
    Redraw();
}

void CNfMenu::StepFocus(int delta) {
    if (IsSetUp()) MoveFocus(GetCurrentMenu()->GetFocusIndex() + delta, delta);
}

void CNfMenu::SetFocusedItem(CNfMenuBase* item) {
    focused_ = item;
    if (item) Report(MenuEvent::Focused, item);
}

// --- Entering and leaving --------------------------------------------------------------------------------------------

void CNfMenu::Enter(CNfMenuBase& item) {
    if (!IsSetUp()) return;
    if (&item == setup_.root) {
        for (CNfMenuBase* const shared : std::exchange(sharedOnWay_, {})) {
            if (shared) shared->returnTargets_.clear();
        }
    } else if (item.IsShared() && !Contains(entered_, item)) {
        item.returnTargets_.emplace_back(GetCurrentMenu());
        if (!Contains(sharedOnWay_, item)) sharedOnWay_.emplace_back(&item);
    }
    MakeCurrent(item);
    MoveFocus(GetCurrentMenu()->GetFocusIndex(), 0);
}

void CNfMenu::GoBack(CNfMenuBase& item) {
    if (!IsSetUp()) return;
    const Watched left(&item);
    CNfMenuBase* destination = item.IsShared() ? item.GetReturnTarget() : item.GetParent();
    if (!item.returnTargets_.empty()) item.returnTargets_.pop_back();
    if (!destination) destination = setup_.root;
    if (destination != current_) MakeCurrent(*destination);

    const CNfMenuBase& menu = *GetCurrentMenu();
    const int stored = menu.GetFocusIndex() < menu.GetChildCount() ? menu.GetFocusIndex() : 0;
    MoveFocus(FindChild(menu, left).value_or(stored), 0);
}

void CNfMenu::MakeCurrent(CNfMenuBase& item) {
    RefreshEach(DetachLines());
    focused_ = nullptr;
    current_ = &item;
    LeaveUpToCurrent();
    RecordEntered(*GetCurrentMenu());
    Report(MenuEvent::BecameCurrent, GetCurrentMenu());
}

void CNfMenu::RecordEntered(CNfMenuBase& item) {
    if (Contains(entered_, item)) return;
    entered_.emplace_back(&item);
    item.SetOwnerMenu(this);
    item.OnEnter();
    Report(MenuEvent::Entered, &item);
    LogItem("Entering", item);
    DebugPrintf("%zu in list.\n", entered_.size());
}

// The innermost goes first, since leaving a menu may delete its children.
void CNfMenu::LeaveUpToCurrent() {
    const WatchedItems entered = entered_;
    for (auto each = entered.rbegin(); each != entered.rend(); ++each) {
        CNfMenuBase* const item = *each;
        if (item && MustStayEntered(*item)) continue;
        std::erase_if(entered_, [&](const CNfMenuBase* other) { return other == item; });
        if (!item) continue;
        LogItem("Leaving", *item);
        Report(MenuEvent::Left, item);
        item->OnLeave();
    }
    DebugPrintf("%zu in list.\n", entered_.size());
}

// A shared item hangs on the menu that lists it as a child does on its parent: that menu may have made it on entry.
bool CNfMenu::MustStayEntered(const CNfMenuBase& item) const {
    const CNfMenuBase* step = GetCurrentMenu();
    if (!step->LeavesOthersOnEnter()) return true;
    for (size_t sharedCount = 0; step && step != &item;) {
        if (!step->IsShared()) {
            step = step->GetParent();
            continue;
        }
        const CNfMenuBase* const origin = step->GetReturnTarget();
        const bool isCircle = ++sharedCount > sharedOnWay_.size();
        step = origin && !isCircle && FindChild(*origin, step) ? origin : nullptr;
    }
    return step != nullptr;
}

// --- The knob --------------------------------------------------------------------------------------------------------

// False when the key is used up: it has woken the screen, or completed a gesture.
bool CNfMenu::AdmitKey(char letter) {
    if (!IsSetUp()) return false;
    Report(MenuEvent::Input, nullptr);
    CNfMenuCallback* const callback = setup_.callback;
    if (!callback) return true;
    if (!callback->AcceptsInput()) return false;
    if (!callback->AcceptsGestures()) {
        keyHistory_.clear();
        return true;
    }
    if (keyHistory_.size() == kKeyHistoryLength) keyHistory_.erase(0, 1);
    keyHistory_ += letter;
    const auto gesture = std::ranges::find_if(
        setup_.gestures, [this](const std::string& keys) { return !keys.empty() && keyHistory_.ends_with(keys); });
    if (gesture == setup_.gestures.end()) return true;
    callback->OnGesture(*this, static_cast<int>(gesture - setup_.gestures.begin()));
    return false;
}

bool CNfMenu::CanGoBack() const {
    return GetCurrentMenu()->GetParent() || GetCurrentMenu()->IsShared();
}

// False when the focused item is no menu at this moment.
bool CNfMenu::EnterFocused() {
    if (!focused_->IsSubMenu()) return false;
    DismissHint();
    Enter(*focused_);
    return true;
}

void CNfMenu::OnKnobUp() {
    if (!AdmitKey('U')) return;
    DismissHint();
    focused_ && !focused_->MenuHandlesKey(MenuKey::Up) ? focused_->OnUp() : StepFocus(-1);
    DebugPrintf("up\n");
}

void CNfMenu::OnKnobDown() {
    if (!AdmitKey('D')) return;
    DismissHint();
    focused_ && !focused_->MenuHandlesKey(MenuKey::Down) ? focused_->OnDown() : StepFocus(1);
    DebugPrintf("down\n");
}

void CNfMenu::OnKnobLeft() {
    if (!AdmitKey('L')) return;
    const Watched menu(GetCurrentMenu());
    if (menu->LeftClosesHint()) DismissHint();
    if (focused_ && !focused_->MenuHandlesKey(MenuKey::Left)) {
        focused_->OnLeft();
    } else if (!menu->MenuHandlesKey(MenuKey::Left)) {
        if (menu) menu->OnLeft();
    } else if (CanGoBack()) {
        GoBack(*GetCurrentMenu());
    }
}

void CNfMenu::OnKnobRight() {
    if (AdmitKey('R') && focused_ && !EnterFocused()) focused_->OnRight();
}

void CNfMenu::OnKnobPress() {
    if (!AdmitKey('P') || !focused_) return;
    if (focused_->PressGoesBack() && CanGoBack()) {
        GoBack(*GetCurrentMenu());
    } else if (!EnterFocused()) {
        focused_->OnPress();
    }
}

void CNfMenu::OnKnobTurn(int steps, bool geared) {
    if (!IsSetUp()) return;
    Report(MenuEvent::Input, nullptr);
    if (CNfMenuCallback* const callback = setup_.callback) {
        if (callback->OnTurnHook(*this, GetCurrentMenu(), focused_, steps, geared) || !callback->AcceptsInput()) return;
    }
    DismissHint();
    if (focused_) focused_->Turn(steps, geared);
}

MenuWheelMode CNfMenu::GetWheelMode() {
    return focused_ ? focused_->GetWheelMode() : MenuWheelMode::EveryDetent;
}

// The more lines are in view, the faster a held button may run through them.
int CNfMenu::GetRepeatInterval() {
    const int lines = IsSetUp() ? setup_.display->GetLineCount() : 0;
    return lines < 3 ? 4 : std::max(14 / lines, 2);
}

bool CNfMenu::GetIndicatorState() {
    return setup_.callback && setup_.callback->GetIndicatorState();
}

}  // namespace nfgui
