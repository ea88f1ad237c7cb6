#include "nfguilib/controls/edit/EditPointer.h"

#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/edit/EditBoxInternal.h"
#include "nfguilib/controls/edit/EditFace.h"
#include "nfguilib/controls/menus/PopupMenu.h"
#include "nfguilib/messages/GuiSession.h"

namespace nfgui {
namespace {

// Scrolls the text while a selection is dragged beyond it.
constexpr int kDragTimerId = 459;
constexpr int kDragTimerMs = 50;

constexpr Point kMenuOffset = {4, 0};  // from the cursor
constexpr Size kMenuRowDesignSize = {110, 30};

enum MenuCommand { kUndo = 1, kCut, kCopy, kPaste, kSelectAll };

}  // namespace

CEditPointer::CEditPointer(CEditBox& box) : box_(box) {
    swipe_.SetCallback(this);
}

CEditPointer::~CEditPointer() = default;

void CEditPointer::Close() {
    swipe_.Stop();
    if (menu_) menu_->Close();
}

void CEditPointer::OnMessage(const WindowMessage& message) {
    if (message.IsMouseButton() && OfferToCallback(message)) {
        if (message.code == GM_LBUTTONUP) OnRelease(message.GetPosition());  // else the mouse would stay captured
        return;
    }
    switch (message.code) {
        case GM_LBUTTONDOWN:
        case GM_LBUTTONDBLCLK:
            return OnPress(message.GetPosition(), message.code == GM_LBUTTONDBLCLK);
        case GM_MOUSEMOVE:
            return OnMove(message.GetPosition());
        case GM_LBUTTONUP:
            return OnRelease(message.GetPosition());
        case GM_CAPTURELOST:
            return box_.KillTimer(kDragTimerId);
        case GM_TIMER:
            if (message.value == kDragTimerId && IsBeyondText(dragPoint_)) PlaceCaret(dragPoint_, true);
            return;
        case GM_RBUTTONDOWN:
        case GM_RBUTTONDBLCLK:
            box_.SetFocus();
            if (box_.IsCreated() && box_.params_.contextMenu && !box_.HasCapture()) ShowContextMenu();
            return;
        default:
            return;
    }
}

bool CEditPointer::OfferToCallback(const WindowMessage& message) {
    CControlNotify notify{CN_MOUSE, message.code, message.value, message.data};
    notify.kindCode = ControlKind::EditBox;
    notify.sender = &box_;
    return box_.mouseCallback_ && box_.mouseCallback_->SendNotify(notify);
}

void CEditPointer::OnPress(Point point, bool isDoubleClick) {
    box_.SetFocus();
    if (!box_.IsCreated() || !box_.params_.mouseEditing) return;
    if (box_.params_.swipeScroll) {
        box_.SetCapture(true);
        swipe_.Begin(point.y, box_.inner_->GetLineHeight());
    } else if (isDoubleClick) {
        box_.FocusAndSelectAll();
    } else {
        box_.SetCapture(true);
        box_.SetTimer(kDragTimerId, kDragTimerMs);
        // A press on the frame or the label counts as one on the nearest text that is shown.
        Rect nearest = Rect::At(point, {1, 1});
        CGuiUtil::FitRect(nearest, box_.face_->GetTextArea());
        dragPoint_ = nearest.Origin();
        PlaceCaret(dragPoint_, GetModifierKeys() & kShiftBit);
    }
}

void CEditPointer::OnMove(Point point) {
    if (!box_.HasCapture()) return;
    if (box_.params_.swipeScroll) {
        swipe_.Move(point.y);
        return;
    }
    // Beyond the text only the timer scrolls, so that the speed does not depend on how the mouse shakes.
    const bool wasBeyond = IsBeyondText(dragPoint_);
    dragPoint_ = point;
    if (!wasBeyond || !IsBeyondText(point)) PlaceCaret(point, true);
}

void CEditPointer::OnRelease(Point point) {
    if (!box_.HasCapture()) return;
    box_.KillTimer(kDragTimerId);
    box_.SetCapture(false);
    swipe_.IsSwipe(point.y);  // measures the speed with which it glides on
}

void CEditPointer::PlaceCaret(Point point, bool extendsSelection) {
    box_.inner_->PlaceCaret(point - box_.face_->GetTextArea().Origin(), extendsSelection);
    box_.ShowChanges();
}

bool CEditPointer::IsBeyondText(Point point) const {
    const Rect& area = box_.face_->GetTextArea();
    if (!box_.params_.multiLine) return point.x < area.x || point.x >= area.Right();
    return point.y < area.y || point.y >= area.y + box_.GetVisibleLineCount() * box_.inner_->GetLineHeight();
}

// --- Context menu ----------------------------------------------------------------------------------------------------

void CEditPointer::ShowContextMenu() {
    if (!menu_) menu_ = std::make_unique<CPopupMenu>();
    menu_->Close();
    const CEditBoxInternal& inner = *box_.inner_;
    CDropListItemList& entries = menu_->GetEntries();
    entries.DeleteAllItems();
    if (box_.CanEdit()) {
        entries.AddItem("Undo", kUndo).grayed = !inner.GetEditor().CanUndo();
        entries.AddItem("Cut", kCut).grayed = !inner.CanCopy();
    }
    entries.AddItem("Copy", kCopy).grayed = !inner.CanCopy();
    if (box_.CanEdit()) entries.AddItem("Paste", kPaste).grayed = GetClipboardText(1).value_or("").empty();
    entries.AddItem("Select All", kSelectAll).grayed = inner.GetText().empty();
    ownEntryCount_ = entries.GetCount();
    for (const CDropListItem& extra : box_.params_.extraMenuEntries) entries.AddItem(extra);

    menu_->Open({.manager = box_.GetManager(),
                 .target = this,
                 .position = GetCursorPos() + kMenuOffset,
                 .width = CDPI::Scaled(kMenuRowDesignSize.width),
                 .rowHeight = CDPI::Scaled(kMenuRowDesignSize.height)});
}

bool CEditPointer::OnControlNotify(CControlNotify& notify) {
    const CDropListItem* const entry = notify.data.As<CDropListItem>();
    if (notify.kind != CN_SELECTED || !entry) return false;
    const CServing serving(box_);
    if (entry->index >= ownEntryCount_) return box_.Notify({CN_SELECTED, 0, entry->value, entry});
    CEditBoxInternal& inner = *box_.inner_;
    if (entry->value == kUndo) inner.Undo();
    if (entry->value == kCut) inner.Cut();
    if (entry->value == kCopy) inner.Copy();
    if (entry->value == kPaste) inner.Paste();
    if (entry->value == kSelectAll) inner.SelectAll();
    box_.ShowChanges();
    return true;
}

// --- Swiping ---------------------------------------------------------------------------------------------------------

int CEditPointer::GetSwipePos() {
    return box_.GetFirstVisibleLine();
}

void CEditPointer::SetSwipePos(int position) {
    const int before = GetSwipePos();
    box_.inner_->ScrollToLine(position);
    if (GetSwipePos() != before) box_.ShowChanges();
}

bool CEditPointer::IsSwipeHeld() {
    return box_.HasCapture();
}

}  // namespace nfgui
