#include "nfguilib/dialogs/TextPopup.h"

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr int kMostCharacters = 16384;
constexpr int kTextTypeFace = 5;
constexpr float kCopyPictureScale = 0.9f;
constexpr float kCloseAspect = 1.5f;

// At 96 dpi.
constexpr int kLeastSide = 240;
constexpr int kMargin = 5;
constexpr int kScrollBarWidth = 20;
constexpr int kFingerSize = 40;
constexpr int kLabelPadding = 4;

}  // namespace

void CTextPopup::Open(const CTextPopupParams& params) {
    if (IsOpen()) {
        popup_.title = params.title;
        popup_.text = params.text;
        SetTitle(params.title);
        GetEdit().SetText(params.text);
        GetEdit().ScrollToLine(0);
        if (CPageLayoutItem* const label = FindItem("label")) label->SetText(params.title);
        Redraw();
        return GetPhysicalWindow().BringToForeground();
    }
    popup_ = params;
    leastSize_ = {CDPI::Scaled(kLeastSide), CDPI::Scaled(kLeastSide)};
    CMainWindowParams window = MakeParamsOver(params.parentWindow);
    window.title = params.title;
    window.rect = params.rect;
    window.centreOnCursorMonitor = false;
    if (params.skin) window.skin = params.skin;
    window.cursor = params.cursor;
    window.borderSizing = params.resizable;
    if (params.touchMode) {
        window.ownTitleBar = false;
        window.moveFromAnywhere = window.gripOnly = true;
        window.sizeGrip = params.resizable;
        window.cornerSize = CDPI::Scaled(kFingerSize);
    }
    window.saveState = params.stateStore != nullptr;
    window.stateStore = params.stateStore;
    window.stateSection = params.stateSection;
    window.stateKey = params.stateKey;
    CreateBlocking(nullptr, window);
}

void CTextPopup::AddItems() {
    CEditBoxParams& edit = *AddItem(ItemKind::EditBox, 0, "edit")->GetEditBoxParams();
    edit.text = popup_.text;
    edit.readOnly = edit.multiLine = true;
    edit.swipeScroll = popup_.touchMode;
    edit.maxLength = kMostCharacters;
    edit.typeFace = GetSkin()->GetTypeFace(kTextTypeFace);
    edit.textMargins = {CDPI::Scaled(kMargin), 0, CDPI::Scaled(kMargin), 0};
    AddItem(ItemKind::ScrollBar, 0, "scrollbar");
    if (popup_.touchMode) AddTouchItems();
}

void CTextPopup::AddTouchItems() {
    CStaticTextControlParams& label = *AddItem(ItemKind::StaticText, 0, "label")->GetStaticTextParams();
    label.textBuffer.text = popup_.title;
    label.textBuffer.typeFace = GetSkin()->GetTypeFace(TypeFaceKind::kMessage);
    label.padding.x = CDPI::Scaled(kLabelPadding);
    label.dragMovesWindow = true;

    CUiControlParams& copy = *AddItem(ItemKind::PushButton, 0, "copy")->GetParams();
    copy.visible = popup_.showCopyButton;
    copy.hasImage = true;
    copy.bitmapId = SkinPicture::Clipboard;
    copy.imageScale = kCopyPictureScale;
    AddItem(ItemKind::PushButton, 0, "close")->SetText("OK");
}

void CTextPopup::Layout(const Rect& /*area*/, bool first) {
    if (first) AddItems();
    const int margin = CDPI::Scaled(kMargin);
    Rect body = GetClientRect().Shrunk(Insets::All(margin));
    if (popup_.touchMode) {
        const auto [upper, band] = SplitRectDown(body, body.height - CDPI::Scaled(kFingerSize) - margin, margin);
        body = upper;
        PlaceTouchBand(band);
    }
    const auto [text, bar] =
        SplitRectAcrossRight(body, CDPI::Scaled(popup_.touchMode ? kFingerSize : kScrollBarWidth), 0);
    FindItem("edit")->SetRect(text);
    FindItem("scrollbar")->SetRect(bar);
    PlaceAll(first);
    SyncScrollBar();
    DebugPrintf("pEditBox->GetLineCount()=%i\n", GetEdit().GetLineCount());
    if (first) GetEdit().SetFocus();
}

void CTextPopup::PlaceTouchBand(const Rect& band) {
    const int gap = CDPI::Scaled(kMargin);
    const int unit = static_cast<int>(band.height * popup_.buttonScale);
    const Rect clearOfGrip = band.Shrunk({.right = popup_.resizable ? CDPI::Scaled(kFingerSize) : 0});
    const auto [rest, close] = SplitRectAcrossRight(clearOfGrip, static_cast<int>(unit * kCloseAspect), gap);
    const auto [label, copy] = SplitRectAcrossRight(rest, popup_.showCopyButton ? unit : 0, gap);
    FindItem("close")->SetRect(close);
    FindItem("copy")->SetRect(copy);
    FindItem("label")->SetRect(label);
}

void CTextPopup::SyncScrollBar() {
    CEditBox& edit = GetEdit();
    FindItem("scrollbar")
        ->GetScrollBar()
        ->SetScrollInfo(edit.GetFirstVisibleLine(), edit.GetVisibleLineCount(), edit.GetLineCount(), true);
}

bool CTextPopup::OnItemNotify(const CPageLayoutItemNotify& from) {
    const NotifyKind kind = from.notify.kind;
    if (from.item.name == "scrollbar" && (kind == CN_SCROLLPOS || kind == CN_SCROLLEND)) {
        DebugPrintf("Scrolling: %i\n", static_cast<int>(from.notify.value));
        GetEdit().ScrollToLine(static_cast<int>(from.notify.value));
        if (kind == CN_SCROLLEND) GetEdit().SetFocus();
    } else if (kind == CN_FIRSTLINE) {
        SyncScrollBar();
    } else if (from.item.name == "close" && kind == CN_CLICKED) {
        GetPhysicalWindow().PostDestroy();
    } else if (from.item.name == "copy" && kind == CN_CLICKED) {
        GetEdit().CopyAll();
        GetEdit().SetFocus();
    }
    return false;
}

}  // namespace nfgui
