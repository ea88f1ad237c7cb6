#include "nfguilib/controls/list/ListControl.h"

#include <algorithm>
#include <utility>

#include "nfguilib/controls/list/ListPainter.h"
#include "nfguilib/controls/list/ListPointer.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/windows/VirtualWindowManager.h"

namespace nfgui {
namespace {

constexpr int kToTheEnd = 1 << 30;  // the step of Home and End

}  // namespace

// Holds the entries for a scope, and the list's memory too: whoever is called meanwhile may delete the list.
class CListControl::CItemsLock {
public:
    explicit CItemsLock(CListControl& list) : list_(list), serving_(list) { list.LockItems(); }
    ~CItemsLock() { list_.UnlockItems(); }

private:
    CListControl& list_;
    const CServing serving_;
};

CListControl::CListControl() : pointer_(std::make_unique<CListPointer>(*this)) {}

CListControl::~CListControl() {
    CListControl::Destroy();
}

void CListControl::Create(const CListControlParams& params) {
    if (IsCreated()) return;
    params_ = params;
    first_ = 0;
    lastHotReported_ = lastSelectReported_ = -1;
    wasTouched_ = false;
    painted_.reset();
    scrollBar_.reset();
    CUiControlBase::Create({params_, ControlKind::List, params_.frameElement});
    if (!IsCreated()) return;
    painter_ = std::make_unique<CListPainter>(*this);
    Layout(true);
    Redraw();
}

void CListControl::Destroy() {
    pointer_->StopSwipe();
    pointer_->HideToolTip();
    // An owner that closes the list inside a notification may delete its source next.
    if (lockedSource_) std::exchange(lockedSource_, nullptr)->Unlock();
    CUiControlBase::Destroy();
}

void CListControl::Close() {
    DeleteAllItems();
    Destroy();
}

// --- Entries ---------------------------------------------------------------------------------------------------------

CListControlItem& CListControl::AddItem(std::unique_ptr<CListControlItem> item) {
    return InsertItem(std::move(item), items_.GetCount());
}

CListControlItem& CListControl::InsertItem(std::unique_ptr<CListControlItem> item, int afterIndex) {
    painted_.reset();
    return items_.InsertAfter(std::move(item), afterIndex);
}

void CListControl::DeleteAllItems() {
    items_.DeleteAll();
    painted_.reset();
    selected_ = -1;
}

void CListControl::DeleteLastItem() {
    items_.DeleteLast();
}

void CListControl::DeleteItem(int index) {
    items_.DeleteAt(index);
}

CListControlItem* CListControl::GetItem(int index) {
    return index < GetItemCount() ? items_.GetItem(index) : nullptr;
}

CListControlItem_Interface* CListControl::GetSourceItem(int index) {
    return index >= 0 && index < GetItemCount() ? GetSource().GetItem(index) : nullptr;
}

void CListControl::LockItems() {
    ++lockDepth_;
    if (lockedSource_) return;
    lockedSource_ = &GetSource();
    lockedSource_->Lock();
}

void CListControl::UnlockItems() {
    if (--lockDepth_ == 0 && lockedSource_) std::exchange(lockedSource_, nullptr)->Unlock();
}

// --- Selection and scrolling -----------------------------------------------------------------------------------------

void CListControl::SetSelection(int index, bool ensureVisible) {
    pointer_->StopSwipe();
    selected_ = index;
    Layout(ensureVisible);
}

void CListControl::SetSelectionAndFirst(int index, int first, bool ensureVisible) {
    first_ = first;
    SetSelection(index, ensureVisible);
}

bool CListControl::IsSelectionVisible() const {
    return GetVisibleCount() > 0 && selected_ >= first_ && selected_ <= first_ + GetVisibleCount();
}

bool CListControl::IsScrolling() const {
    return (scrollBar_ && scrollBar_->HasCapture()) || pointer_->IsSwiping();
}

void CListControl::SetSpotlightMode(bool on) {
    if (std::exchange(isSpotlightOn_, on) != on) painted_.reset();
}

void CListControl::SetSpotlightIndex(int index) {
    if (std::exchange(spotlightIndex_, index) != index) painted_.reset();
}

void CListControl::SelectIfEnabled(int index) {
    const CListControlItem_Interface* const item = GetSourceItem(index);
    if (!item || !item->IsDisabled()) selected_ = item ? index : -1;
}

void CListControl::ScrollSelectionIntoView() {
    if (selected_ < 0 || GetVisibleCount() == 0) return;
    // A horizontal list keeps one entry in front of the selected one, to show that there is more.
    if (selected_ <= first_) first_ = params_.horizontal ? selected_ - 1 : selected_;
    first_ = std::max(first_, selected_ - GetVisibleCount() + 1);
}

int CListControl::ClampFirst(int first) {
    return std::max(std::min(first, GetItemCount() - GetVisibleCount()), 0);
}

void CListControl::ScrollTo(int first) {
    const CItemsLock lock(*this);
    first_ = ClampFirst(first);
    if (!painted_ || painted_->first != first_) Refresh(true);
}

// --- Layout and drawing ----------------------------------------------------------------------------------------------

const CTypeFace* CListControl::GetTypeFace() const {
    return IsCreated() ? painter_->GetTypeFace() : params_.typeFace;
}

void CListControl::Layout(bool ensureVisible) {
    if (!IsCreated()) return;
    const CItemsLock lock(*this);
    layoutRect_ = GetRect();
    const Rect area = painter_->GetInnerArea(GetSize());
    const int count = GetItemCount();
    if (params_.customLayout) {
        const int first = std::exchange(first_, 0);
        geometry_.MakeEmptyCells(area, count);
        if (params_.customLayout->Layout(*this, area, ensureVisible)) return;
        first_ = first;
    }
    if (params_.gridMode) {
        geometry_.ArrangeGrid(params_, area, count);
    } else {
        geometry_.ArrangeList(params_, area, count, GetTypeFaceHeight(GetTypeFace()));
    }
    if (ensureVisible) ScrollSelectionIntoView();
    first_ = ClampFirst(first_);
}

bool CListControl::Redraw() {
    if (!IsVisible() || !GetPhysicalBitmap()) return false;
    const CItemsLock lock(*this);
    if (painted_ == PaintKey{GetItemCount(), selected_, first_, GetRect()}) return true;
    Layout(false);
    painted_ = {GetItemCount(), selected_, first_, GetRect()};
    if (!GetSize().IsEmpty()) {
        painter_->DrawFrame(*GetDrawBitmap(), Rect::At(GetDrawOffset(), GetSize()));
        for (int slot = 0; slot < GetVisibleCount(); ++slot) DrawSlot(slot);
        CopyToPhysical(painter_->GetPicture());
    }
    UpdateScrollBar();
    NotifyPainted();
    return true;
}

void CListControl::Refresh(bool present) {
    const CServing serving(*this);
    if (Redraw() && present) Present();
}

void CListControl::InvalidateAndRefresh(bool present) {
    painted_.reset();
    Refresh(present);
}

void CListControl::RedrawEntries(bool present) {
    const CItemsLock lock(*this);
    const bool isFrameDrawn = painted_ && painted_->count == GetItemCount() && painted_->rect == GetRect();
    if (!geometry_.HasCells() || !isFrameDrawn || !IsVisible()) return Refresh(present);
    painted_->selected = selected_;
    Rect changed;
    for (int slot = 0; slot < GetVisibleCount(); ++slot) {
        if (DrawSlot(slot)) changed = changed.Union(geometry_.GetSlot(slot));
    }
    if (changed.IsEmpty()) return;
    CopyToPhysical(painter_->GetPicture());
    if (present) GetManager()->PresentRect(changed.Moved(GetOffset()));
    NotifyPainted();
}

bool CListControl::DrawSlot(int slot) {
    const int index = first_ + slot;
    const CListControlItem_Interface* const item = GetSourceItem(index);
    if (!item) return false;
    CListPainter::Entry entry{*item, slot, geometry_.GetSlot(slot), index == selected_, {}};
    if (isSpotlightOn_ && spotlightIndex_ != selected_) entry.isInSpotlight = index == spotlightIndex_;
    return painter_->DrawEntry(entry);
}

// After the list has been drawn, whose frame is the bar's ground.
void CListControl::UpdateScrollBar() {
    std::optional<Rect> rect = geometry_.GetScrollBarRect();
    if (!rect) return scrollBar_.reset();
    if (!scrollBar_) {
        CScrollBarControlParams bar;
        bar.manager = GetManager();
        bar.parent = this;
        bar.notifyTarget = this;
        bar.rect = *rect;
        bar.debugPrint = params_.debugPrint;
        bar.horizontal = params_.horizontal;
        bar.minThumbFraction = params_.scrollBarMinThumb;
        scrollBar_ = std::make_unique<CScrollBarControl>();
        scrollBar_->Create(bar);
    }
    scrollBar_->SetPageAndTotal(GetVisibleCount(), GetItemCount());
    scrollBar_->SetPosition(first_);
    if (scrollBar_->GetRect() != *rect) scrollBar_->Send({GM_SETRECT, 0, &*rect, this});
    scrollBar_->Send({GM_RESIZEBUFFER, 0, {}, this});
    scrollBar_->Send({GM_REDRAW, 0, {}, this});
}

int CListControl::HitTest(Point point) {
    const int slot = geometry_.FindSlotAt(point);
    return slot >= 0 && first_ + slot < GetItemCount() ? first_ + slot : -1;
}

Rect CListControl::GetCellRect(int index) const {
    return index >= first_ && index < first_ + GetVisibleCount() ? geometry_.GetSlot(index - first_) : Rect{};
}

// --- Input -----------------------------------------------------------------------------------------------------------

bool CListControl::OnMessage(const WindowMessage& message) {
    const CItemsLock lock(*this);
    switch (message.code) {
        case GM_SETRECT:
            if (layoutRect_ != GetRect()) Layout(true);
            break;
        case GM_REDRAW:
            InvalidateAndRefresh(message.value != 0);
            break;
        case GM_SHOW:
            painted_.reset();
            break;
        case GM_SETTYPEFACE:
            params_.typeFace = message.data.As<const CTypeFace>();
            break;
        case GM_MOUSEWHEEL:
            return OnWheel(message);
        default:
            pointer_->OnMessage(message);
            break;
    }
    return false;
}

bool CListControl::OnWheel(const WindowMessage& message) {
    SetTouched();
    pointer_->StopSwipe();
    const WheelRecord* const wheel = message.data.As<WheelRecord>();
    if (!params_.wheelEnabled || !wheel) return false;
    message.SetResult(1);
    if (!params_.wheelSelects) {
        ScrollTo(first_ - static_cast<int>(message.value));
        return true;
    }
    SelectIfEnabled(std::min(std::max(selected_ - wheel->notches, 0), GetItemCount() - 1));
    Layout(true);
    RedrawEntries(true);
    NotifySelection(CN_ITEMHOT);
    NotifySelection(CN_ITEMSELECT);
    return true;
}

bool CListControl::HandleKey(int key) {
    const CItemsLock lock(*this);
    const std::optional<int> step = GetKeyStep(key);
    if (!step || *step == 0) return step.has_value();
    SetTouched();
    pointer_->StopSwipe();
    if (GetModifierKeys() & kControlBit) {
        ScrollTo(first_ + *step);
        return true;
    }
    // A selection that is out of sight comes back at the edge from which the key moves.
    const int edge = *step < 0 ? first_ + GetVisibleCount() - 1 : first_;
    const int wanted = IsSelectionVisible() || std::abs(*step) == kToTheEnd ? selected_ + *step : edge;
    SetSelection(std::min(std::max(wanted, 0), GetItemCount() - 1), true);
    RedrawEntries(true);
    NotifySelection(CN_ITEMSELECT);
    return true;
}

// The page keys go to the edge of the page first, and then a page on, of which one entry stays. With Ctrl they scroll.
std::optional<int> CListControl::GetKeyStep(int key) const {
    const int page = std::max(GetVisibleCount() - 1, 1);
    const bool scrolls = GetModifierKeys() & kControlBit;
    const int toFirst = scrolls ? 0 : first_ - selected_, toLast = scrolls ? 0 : toFirst + page;
    switch (key) {
        case kKeyUp:
            return -1;
        case kKeyDown:
            return 1;
        case kKeyPageUp:
            return toFirst < 0 ? toFirst : -page;
        case kKeyPageDown:
            return toLast > 0 ? toLast : page;
        case kKeyHome:
            return -kToTheEnd;
        case kKeyEnd:
            return kToTheEnd;
        default:
            return {};
    }
}

bool CListControl::OnControlNotify(CControlNotify& notify) {
    if (notify.kindCode != ControlKind::ScrollBar || notify.kind != CN_SCROLLPOS) return false;
    SetTouched();
    pointer_->StopSwipe();
    ScrollTo(static_cast<int>(notify.value));
    return false;
}

// --- Reports ---------------------------------------------------------------------------------------------------------

// Each kind clears the memory of the other, so a click is reported even when it leaves the selection as it was.
void CListControl::NotifySelection(NotifyKind kind) {
    if (!IsCreated()) return;
    const bool isFinal = kind == CN_ITEMSELECT;
    (isFinal ? lastHotReported_ : lastSelectReported_) = -1;
    if (std::exchange(isFinal ? lastSelectReported_ : lastHotReported_, selected_) == selected_) return;
    isFinal ? pointer_->HideToolTip() : pointer_->MoveToolTip();
    NotifyEntry(kind, selected_);
}

void CListControl::NotifyEntry(NotifyKind kind, int index) {
    Notify({.kind = kind, .value = index, .data = GetSourceItem(index)});
}

void CListControl::NotifyPainted() {
    if (IsCreated()) GetManager()->NotifyPainted(*this);
}

}  // namespace nfgui
