#include "nfguilib/controls/menus/DropListMenu.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr int kEdgeScrollTimerId = 50;
constexpr int kEdgeScrollMs = 150;
constexpr int kToolTipTimerId = 70;
constexpr int kToolTipTickMs = 10;
constexpr int kCloseTimerId = 71;
constexpr int kShowChoiceMs = 70;
constexpr platform::TickMs kSettleMs = 300;  // until then a release belongs to the click that opened the menu

constexpr int kRowPaddingPixels = 3;
constexpr double kSeparatorShareOfRow = 0.67;
constexpr Insets kScrollBarMargins = {3, 5, 6, 5};
constexpr int kToolTipOverlapPixels = 4;

bool Scrolls(const CDropListMenuParams& params) {
    return params.rows < params.entries->GetCount();
}

const CTypeFace* TypeFaceOf(const CDropListMenuParams& params) {
    return params.manager->GetSkin()->GetTypeFace(TypeFaceKind::kCaption, params.textSize);
}

// The rows' highlight has an outline, which reaches into the margins of the menu's frame.
Insets MarginsAroundRows(const CDropListMenuParams& params) {
    const Size rowSize = {params.rect.width, params.rowHeight};
    const Insets outline = params.manager->GetSkin()->GetFrame(Element::MenuItem, rowSize).secondInsets;
    const Insets margins = params.frame->contentMargins;
    return {margins.left - outline.left, margins.top, margins.right - outline.right, margins.bottom - outline.bottom};
}

// Where the entries scroll through the rows, all rows are alike.
int HeightOfRow(const CDropListMenuParams& params, int row) {
    const CDropListItem* const entry = Scrolls(params) ? nullptr : params.entries->GetItem(row);
    if (!entry || !entry->IsBlank()) return params.rowHeight;
    return entry->separator ? params.separatorHeight : params.spacerHeight;
}

}  // namespace

CDropListMenu::CDropListMenu() {
    swipe_.SetCallback(this);
}

CDropListMenu::~CDropListMenu() {
    owner_ = nullptr;  // usually holds this menu, and is half gone
    Close();
    window_.SetMessageCallbackOverride(nullptr);
}

// --- Opening and closing ---------------------------------------------------------------------------------------------

void CDropListMenu::Layout(CDropListMenuParams& params) {
    if (!params.frame) params.frame = &params.manager->GetSkin()->GetFrame(Element::SmallPopup, {});
    params.rowHeight = std::max(params.rowHeight, GetTypeFaceHeight(TypeFaceOf(params)) + kRowPaddingPixels);
    if (params.separatorHeight == 0) params.separatorHeight = static_cast<int>(params.rowHeight * kSeparatorShareOfRow);
    if (params.spacerHeight == 0) params.spacerHeight = params.rowHeight / 3;
    params.rows = std::clamp(params.rows, 0, params.entries->GetCount());

    const int marginsHeight = MarginsAroundRows(params).Vertical();
    params.rect.height = Scrolls(params) ? std::max(kScrollBarMargins.Vertical(), marginsHeight) : marginsHeight;
    for (int row = 0; row < params.rows; ++row) params.rect.height += HeightOfRow(params, row);
}

OffMonitorEdges CDropListMenu::Place(CDropListMenuParams& params) {
    Layout(params);
    const Rect& anchor = params.ownerRect.IsEmpty() ? params.rect : params.ownerRect;
    const std::optional<Rect> area = GetPlacementArea(anchor, params.placementFlags);
    if (area && area->height < params.rect.height) {
        params.rows = std::max(area->height / params.rowHeight - 1, 1);
        Layout(params);
    }
    return GetEdgesOutside(params.rect, area);
}

void CDropListMenu::Open(const CDropListMenuParams& params) {
    if (window_.IsCreated() || !params.entries || !params.manager || !params.manager->GetSkin()) return;
    params_ = params;
    Place(params_);
    owner_ = params.owner;
    ownerManager_ = params.manager;
    currentIndex_ = params.entries->GetCurrentIndex();
    firstVisible_ = std::clamp(params.currentAtTop ? currentIndex_ - 1 : currentIndex_ - params_.rows + 2, 0,
                               params.entries->GetCount() - params_.rows);
    openingTick_ = platform::TickCount();
    buttonsAtOpening_ = GetMouseButtons();
    firstCursor_.reset();
    isJitterOver_ = isHeld_ = wasOverRow_ = isChosen_ = isChoiceKeyed_ = false;
    rest_ = {};

    const CSkinBase* const skin = params.manager->GetSkin();
    manager_.Create({.size = params_.rect.GetSize(), .physicalWindow = &window_, .owner = this, .skin = skin});
    window_.SetMessageCallbackOverride(this);
    window_.Create({.cursor = params.cursor,
                    .skin = skin,
                    .parentWindow = params.manager->GetPhysicalWindow(),
                    .parentHandle = params.parentHandle,
                    .menuWindow = !params.activate,
                    .menuEatsClosingClick = params.eatClosingClick,
                    .rect = params_.rect,
                    .placementFlags = params.placementFlags,
                    .insets = params_.frame->placementInsets,
                    .noActivate = !params.activate,
                    .activateOnShow = params.activate,
                    .topmostLevel = TopmostLevel::Topmost,
                    .taskbarButton = false,
                    .movable = false,
                    .autoCloseDelayMs = params.autoCloseMs,
                    .closeOnOutsideClick = params.closeOnOutsideClick});
}

void CDropListMenu::Build() {
    isOpen_ = true;
    manager_.GetSkin()->DrawPopupBackground(manager_, *params_.frame);
    manager_.PresentFrom(nullptr, Rect::Of(manager_.GetSize()));

    hasIconColumn_ = false;
    for (int i = 0; i < params_.entries->GetCount(); ++i) hasIconColumn_ |= params_.entries->GetItem(i)->hasIcon;
    Rect room = Rect::Of(manager_.GetSize()).Shrunk(MarginsAroundRows(params_));
    if (Scrolls(params_)) room.width -= CreateScrollBar();
    for (int row = 0; row < params_.rows; ++row) {
        const int height = HeightOfRow(params_, row);
        rows_.push_back({{room.x, room.y, room.width, height - 1}});
        room.y += height;
    }
    Redraw();
    if (params_.hoverFollowsPointer) window_.SetTimer(kToolTipTimerId, kToolTipTickMs);
}

int CDropListMenu::CreateScrollBar() {
    const Rect room = Rect::Of(manager_.GetSize()).Shrunk(kScrollBarMargins);
    const int width = params_.scrollBarWidth == CDropListMenuParams::kAutomaticWidth
                          ? std::clamp(params_.rect.width / 20, 15, 50)
                          : std::min(params_.rect.width * 3 / 10, params_.scrollBarWidth);
    CScrollBarControlParams bar;
    bar.manager = &manager_;
    bar.notifyTarget = this;
    bar.rect = {room.Right() - width, room.y, width, room.height};
    bar.total = params_.entries->GetCount();
    bar.page = params_.rows;
    bar.position = firstVisible_;
    scrollBar_ = std::make_unique<CScrollBarControl>();
    scrollBar_->Create(bar);
    return width + kScrollBarMargins.left;
}

void CDropListMenu::Close() {
    window_.Destroy();
}

void CDropListMenu::OnClosed() {
    isOpen_ = isHeld_ = false;
    swipe_.Stop();
    scrollBar_.reset();
    rows_.clear();
    CControlNotify closed{.kind = CN_PRESSCANCEL, .kindCode = ControlKind::DropListMenu, .sender = this};
    if (owner_) owner_->SendNotify(closed);
}

void CDropListMenu::CaptureHandoff(CVirtualWindow* control, PointerType device) {
    if (!IsOpen()) return;
    DebugPrintf("CDropListMenu::CaptureHandoff()\n");
    const Watched self(this);
    const Watched from(control ? control->GetPhysicalWindow() : nullptr);
    if (control && control->HasCapture()) control->GetManager()->CancelCapture();  // it will see no release
    if (!self || !IsOpen()) return;
    if (from && CPhysicalWindow::IsPointerTouchOrPen(device)) return from->HandOffPointer(window_);
    window_.SetMouseCapture(true);
    isHeld_ = GetMouseButtons() != 0;
}

// --- Rows ------------------------------------------------------------------------------------------------------------

void CDropListMenu::Redraw() {
    if (!IsOpen()) return;
    const CTypeFace* const typeFace = manager_.GetSkin()->GetTypeFace(TypeFaceKind::kCaption, params_.textSize);
    int index = firstVisible_;
    for (const CDropListMenuItem& row : rows_) {
        const CDropListItem* const entry = params_.entries->GetItem(index);
        const bool isDifferent = params_.highlightDifferent && entry && entry->value != params_.reference;
        row.Draw(manager_, entry, {typeFace, hasIconColumn_, index == currentIndex_, isDifferent});
        ++index;
    }
}

void CDropListMenu::SetCurrent(int index, bool redraw) {
    currentIndex_ = index;
    if (redraw) Redraw();
}

void CDropListMenu::EnsureVisible(int index) {
    DebugPrintf("INDEX: %i\n", index);
    const int neighbours = params_.rows > 2 ? 1 : 0;
    ScrollTo(std::max(std::min(firstVisible_, index - neighbours), index + neighbours + 1 - params_.rows));
}

void CDropListMenu::ScrollTo(int firstVisible) {
    if (!IsOpen()) return;
    firstVisible = std::max(std::min(firstVisible, params_.entries->GetCount() - params_.rows), 0);
    if (std::exchange(firstVisible_, firstVisible) == firstVisible) return;
    if (scrollBar_) {
        scrollBar_->SetPosition(firstVisible);
        scrollBar_->Relayout(true);
    }
    Redraw();
}

int CDropListMenu::RowAt(Point inWindow) const {
    const auto found = std::ranges::find_if(
        rows_, [&](const CDropListMenuItem& row) { return row.rect.Grown({.bottom = 1}).Contains(inWindow); });
    return found == rows_.end() ? -1 : static_cast<int>(found - rows_.begin());
}

CDropListItem* CDropListMenu::EntryAt(Point inWindow) const {
    const int row = RowAt(inWindow);
    return row < 0 ? nullptr : params_.entries->GetItem(firstVisible_ + row);
}

// --- Input -----------------------------------------------------------------------------------------------------------

// A press that began on the rows stays theirs when it wanders over the scroll bar.
bool CDropListMenu::OnWindowMessageFirst(const WindowMessage& message) {
    if (message.code == GM_KEYDOWN) return OnKeyDown(static_cast<int>(message.value));
    if (message.code == GM_CHAR) return OnCharacter(static_cast<int>(message.value));
    if (!isHeld_ || !(message.code == GM_MOUSEMOVE || message.IsMouseButton())) return false;
    Send(message);
    return true;
}

bool CDropListMenu::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_CREATE) Build();
    if (!IsOpen() || message.level != kFromPhysicalWindow) return false;
    switch (message.code) {
        case GM_DESTROY:
            OnClosed();
            break;
        case GM_ACTIVATE:
            if (message.value == 0) Close();
            break;
        case GM_MOUSEMOVE:
            OnMouseMove(message.GetPosition());
            break;
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            OnPress(message.GetPosition(), kLeftButton);
            break;
        case GM_RBUTTONDOWN:
        case GM_RBUTTONDBLCLK:
            OnPress(message.GetPosition(), kRightButton);
            break;
        case GM_LBUTTONUP:
        case GM_RBUTTONUP:
            OnRelease(message.GetPosition());
            break;
        case GM_MOUSEWHEEL:
            if (!params_.wheelScrolls) break;
            swipe_.Stop();
            ScrollTo(firstVisible_ - static_cast<int>(message.value));
            DebugPrintf("scrollpos: %i\n", firstVisible_);
            HoverAt(window_.GetCursorClientPos());
            message.SetResult(1);
            return true;
        case GM_TIMER:
            OnTimer(static_cast<int>(message.value));
            break;
        default:
            break;
    }
    return false;
}

bool CDropListMenu::OnControlNotify(CControlNotify& notify) {
    if (notify.kindCode != ControlKind::ScrollBar || notify.kind != CN_SCROLLPOS) return false;
    swipe_.Stop();
    ScrollTo(static_cast<int>(notify.value));
    if (ownerManager_) ownerManager_->NotifyPainted(*this);
    return true;
}

bool CDropListMenu::IsSettled() const {
    return platform::TickCount() - openingTick_ >= kSettleMs;
}

void CDropListMenu::OnMouseMove(Point point) {
    if (!isJitterOver_) {
        if (!firstCursor_) firstCursor_ = point;
        const Point way = point - *firstCursor_;
        isJitterOver_ = std::abs(way.x) >= params_.jitter.width / 2 || std::abs(way.y) >= params_.jitter.height / 2;
    }
    if (!isJitterOver_ || !IsSettled() || swipe_.Move(point.y) || !params_.hoverFollowsPointer) return;
    if (isHeld_) window_.SetTimer(kEdgeScrollTimerId, kEdgeScrollMs);
    HoverAt(point);
}

void CDropListMenu::OnPress(Point point, unsigned button) {
    if (isChosen_) return;
    window_.SetMouseCapture(true);
    isHeld_ = true;
    if (swipe_.Begin(point.y, params_.rowHeight)) return;
    if (params_.closeOnForeignPress && !(buttonsAtOpening_ & button)) return Close();
    if (RowAt(point) >= 0) HoverAt(point);
}

void CDropListMenu::OnRelease(Point point) {
    window_.SetMouseCapture(false);
    window_.KillTimer(kEdgeScrollTimerId);
    isHeld_ = false;
    if (isChosen_ || swipe_.IsSwipe(point.y)) return;
    CDropListItem* const entry = EntryAt(point);
    if (!entry) KeepOnForeignPress();
    if (entry && entry->CanBeChosen() && IsSettled()) Choose(*entry);
}

void CDropListMenu::OnTimer(int timerId) {
    if (timerId == kCloseTimerId) return Close();
    if (swipe_.IsActive()) return;
    if (timerId == kEdgeScrollTimerId) HoverAt(window_.GetCursorClientPos());
    if (timerId == kToolTipTimerId) UpdateToolTip();
}

bool CDropListMenu::OnKeyDown(int key) {
    if (!IsOpen() || HasAutoClose()) return false;
    if (key == kKeyTab) {  // the focus moves on
        Close();
        return false;
    }
    isChoiceKeyed_ = key == kKeyReturn || key == kKeySpace;
    if (key != kKeyUp && key != kKeyDown) return isChoiceKeyed_;
    SetCurrent(params_.entries->StepFrom(currentIndex_, key == kKeyUp ? -1 : 1, false), true);
    EnsureVisible(currentIndex_);
    return true;
}

// The choice waits for the character, which must not work a control when the menu has gone. The first one may belong to
// the key that opened the menu.
bool CDropListMenu::OnCharacter(int character) {
    if (!IsOpen() || HasAutoClose() || (character != kKeyReturn && character != kKeySpace)) return false;
    CDropListItem* const entry = params_.entries->GetItem(currentIndex_);
    if (std::exchange(isChoiceKeyed_, false) && !isChosen_ && entry && entry->CanBeChosen()) Choose(*entry);
    return true;
}

void CDropListMenu::HoverAt(Point point) {
    if (isChosen_) return;
    if (isHeld_ && wasOverRow_) {
        if (point.y < rows_.front().rect.y - 1) ScrollTo(firstVisible_ - 1);
        if (point.y > rows_.back().rect.Bottom() + 1) ScrollTo(firstVisible_ + 1);
    }
    const CDropListItem* const entry = EntryAt(point);
    if (!entry) return;
    wasOverRow_ = true;
    if (entry->index != currentIndex_ && !entry->inactive && !entry->IsBlank()) SetCurrent(entry->index, true);
}

// Its end is arranged before the report, for which the owner may delete the menu or open a box under it.
void CDropListMenu::Choose(CDropListItem& entry) {
    isChosen_ = true;
    swipe_.Stop();
    if (entry.index == currentIndex_) {
        window_.PostDestroy();
    } else {
        SetCurrent(entry.index, true);
        window_.SetTimer(kCloseTimerId, kShowChoiceMs);
    }
    params_.entries->SelectItem(&entry);
    CControlNotify chosen{.kind = CN_SELECTED,
                          .value = entry.index,
                          .secondValue = params_.reportValue,
                          .data = &entry,
                          .kindCode = ControlKind::DropListMenu,
                          .userData = entry.value,
                          .sender = this};
    if (CWindowMessageCallback* const target = entry.callback ? entry.callback : owner_) target->SendNotify(chosen);
}

void CDropListMenu::UpdateToolTip() {
    const Point cursor = window_.GetCursorClientPos();
    const int row = RowAt(cursor);
    const platform::TickMs now = platform::TickCount();
    if (std::exchange(rest_.position, cursor) != cursor) rest_.sinceTick = now;
    if (std::exchange(rest_.row, row) != row) rest_.isToolTipDue = true;
    if (std::exchange(rest_.buttons, GetMouseButtons()) != GetMouseButtons()) rest_.isToolTipDue = false;
    if (!rest_.isToolTipDue || now - rest_.sinceTick <= GetHoverDelayMs()) return;

    rest_.isToolTipDue = false;
    const CDropListItem* const entry = EntryAt(cursor);
    if (!entry || entry->toolTip.empty()) return;
    const Rect rect = GetRowRect(row).Moved(window_.GetWindowRect().Origin());
    const Point right = {scrollBar_ ? window_.GetWindowRect().Right() - kToolTipOverlapPixels : rect.Right(), rect.y};
    if (manager_.TestToolTipText(entry->toolTip, right, ToolTipAnchor::TopLeft).right) {
        manager_.ShowToolTipText(nullptr, entry->toolTip, rect.Origin(), ToolTipAnchor::TopRight);
    } else {
        manager_.ShowToolTipText(nullptr, entry->toolTip, right, ToolTipAnchor::TopLeft);
    }
}

}  // namespace nfgui
