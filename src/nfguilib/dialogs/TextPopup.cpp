#include "nfguilib/dialogs/TextPopup.h"

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/controls/edit/EditBox.h"
#include "nfguilib/controls/pictures/StaticTextControl.h"
#include "nfguilib/layout/SplitRect.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr int kTextTypeFace = 5;
constexpr float kCopyPictureScale = 0.9f;
constexpr float kCloseAspect = 1.5f;

// At 96 dpi.
constexpr int kLeastSide = 240;
constexpr int kMargin = 5;
constexpr int kFingerSize = 40;
constexpr int kLabelPadding = 4;

}  // namespace

void CTextPopup::Open(const CTextPopupParams& params) {
    if (IsOpen()) {
        popup_.title = params.title;
        popup_.text = params.text;
        SetTitle(params.title);
        text_.GetEdit().SetText(params.text);
        text_.GetEdit().ScrollToLine(0);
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
    text_.AddTo(*this, {.name = "edit",
                        .text = popup_.text,
                        .typeFace = GetSkin()->GetTypeFace(kTextTypeFace),
                        .margin = CDPI::Scaled(kMargin),
                        .barWidth = CDPI::Scaled(popup_.touchMode ? kFingerSize : CScrolledText::kBarWidth),
                        .swipes = popup_.touchMode});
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
    text_.Place(body);
    PlaceAll(first);
    text_.ShowPosition();
    DebugPrintf("pEditBox->GetLineCount()=%i\n", text_.GetEdit().GetLineCount());
    if (first) text_.GetEdit().SetFocus();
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

bool CTextPopup::OnItemNotify(const CPageLayoutItemNotify& from) {
    if (text_.OnItemNotify(from) || from.notify.kind != CN_CLICKED) return false;
    if (from.item.name == "close") GetPhysicalWindow().PostDestroy();
    if (from.item.name != "copy") return false;
    text_.GetEdit().CopyAll();
    text_.GetEdit().SetFocus();
    return false;
}

}  // namespace nfgui
