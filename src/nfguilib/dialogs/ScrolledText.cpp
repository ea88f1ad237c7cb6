#include "nfguilib/dialogs/ScrolledText.h"

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/layout/SplitRect.h"

namespace nfgui {
namespace {

constexpr int kMostCharacters = 16384;

}  // namespace

void CScrolledText::AddTo(CPageLayout& page, const Setup& setup) {
    edit_ = page.AddItem(ItemKind::EditBox, 0, setup.name);
    bar_ = page.AddItem(ItemKind::ScrollBar, 0, "scrollbar");
    barWidth_ = setup.barWidth;
    CEditBoxParams& edit = *edit_->GetEditBoxParams();
    edit.text = setup.text;
    edit.readOnly = edit.multiLine = true;
    edit.swipeScroll = setup.swipes;
    edit.maxLength = kMostCharacters;
    edit.typeFace = setup.typeFace;
    edit.textMargins = {setup.margin, 0, setup.margin, 0};
}

void CScrolledText::Place(const Rect& rect) {
    const auto [text, bar] = SplitRectAcrossRight(rect, barWidth_, 0);
    edit_->SetRect(text);
    bar_->SetRect(bar);
}

void CScrolledText::ShowPosition() {
    const CEditBox& edit = GetEdit();
    bar_->GetScrollBar()->SetScrollInfo(edit.GetFirstVisibleLine(), edit.GetVisibleLineCount(), edit.GetLineCount(),
                                        true);
}

bool CScrolledText::OnItemNotify(const CPageLayoutItemNotify& from) {
    const NotifyKind kind = from.notify.kind;
    if (&from.item == bar_ && (kind == CN_SCROLLPOS || kind == CN_SCROLLEND)) {
        DebugPrintf("Scrolling: %i\n", static_cast<int>(from.notify.value));
        GetEdit().ScrollToLine(static_cast<int>(from.notify.value));
        if (kind == CN_SCROLLEND) GetEdit().SetFocus();
    } else if (&from.item == edit_ && kind == CN_FIRSTLINE) {
        ShowPosition();
    } else {
        return false;
    }
    return true;
}

}  // namespace nfgui
