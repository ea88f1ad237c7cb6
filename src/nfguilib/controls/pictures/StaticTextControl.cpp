#include "nfguilib/controls/pictures/StaticTextControl.h"

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr int kDarkerLevel = 210;
constexpr Pixel kRed = 0xFFFF0000;

}  // namespace

void CStaticTextControl::Create(const CStaticTextControlParams& params) {
    if (IsCreated()) return;
    params_ = params;
    CUiControlBase::Create({params, ControlKind::StaticText, Element::Plain});
    LogPlace();
    if (!params_.textBuffer.typeFace) params_.textBuffer.typeFace = params.typeFace;
    Update(params.drawOnCreate);
}

void CStaticTextControl::LogPlace() const {
    const Rect rect = GetRect();
    if (!params_.debugPrint) return;
    DebugPrintf("StaticTextControl::Create %i, %i, %i, %i\n", rect.x, rect.y, rect.width, rect.height);
}

void CStaticTextControl::Update(bool present) {
    if (Redraw() && present) Present();
}

void CStaticTextControl::SetTexts(const CStringAbbr& text, const std::string& rightText) {
    params_.textBuffer.text = text;
    params_.rightText = rightText;
    Update(true);
}

bool CStaticTextControl::Redraw() {
    if (!IsVisible() || GetSize().IsEmpty()) return false;
    DrawGround();
    DrawTexts();
    if (params_.transparent) frame_.Draw(bitmap_, false);
    CopyToPhysical(bitmap_);
    return true;
}

void CStaticTextControl::DrawGround() {
    using Shade = CStaticTextControlParams::Shade;
    const auto darken = [this](int level) { bitmap_.ScaleColour(level, level, level); };
    if (!params_.transparent) {
        Compose();
        if (params_.brightness != 0 && params_.brightness != kFullLevel) darken(params_.brightness);
        if (params_.shade == Shade::Darker) darken(kDarkerLevel);
        if (params_.shade == Shade::Red) bitmap_.Clear(kRed);
        return;
    }
    bitmap_ = GetDrawBitmap()->Cropped(Rect::At(GetDrawOffset(), GetSize()));
    if (params_.fillBackground) {
        bitmap_.Clear(params_.fillColour | nfdraw::kAlphaMask);
    } else if (const Pixel tint = params_.tintColour; params_.tintBackground) {
        bitmap_.ScaleColour(nfdraw::RedOf(tint), nfdraw::GreenOf(tint), nfdraw::BlueOf(tint));
    }
}

void CStaticTextControl::DrawTexts() {
    CTextDrawParams& text = params_.textBuffer;
    const Point pad = params_.padding;
    text.skin = &GetSkin();
    text.debugOutline = params_.debugPrint;
    text.box = bitmap_.GetRect().Shrunk({pad.x, pad.y, pad.x, pad.y});
    GetSkin().ShrinkByFrame(text.box, look_.elementId, GetSize());
    if (!params_.ownColours) {
        const CSkinColours& skin = GetSkin().GetColours();
        const bool isOnDarkGround = params_.onButton || (IsGrayed() && look_.elementId == Element::Panel);
        const CSkinTextColours& all = isOnDarkGround ? skin.button : skin.text;
        const TextColourPair& colours = IsGrayed()              ? all.dimmed
                                        : params_.highlightLook ? all.highlighted
                                        : params_.pressedLook   ? all.pressed
                                                                : all.normal;
        text.textColour = colours.text;
        text.shadowColour = colours.shadow;
    }
    CDrawText::DrawText(bitmap_, text);
    if (params_.rightText.empty()) return;
    CTextDrawParams right = text;
    right.text = params_.rightText;
    right.horizontalAlign = HorizontalAlign::Right;
    CDrawText::DrawText(bitmap_, right);
}

bool CStaticTextControl::OnMessage(const WindowMessage& message) {
    switch (message.code) {
        case GM_LBUTTONDOWN:
            Notify({CN_PRESSED});
            break;
        case GM_LBUTTONUP:
            Notify({CN_RELEASED});
            break;
        case GM_LBUTTONDBLCLK:
            Notify({CN_DBLCLICK});
            break;
        case GM_RBUTTONUP:
            Notify({CN_RCLICK});
            break;
        case GM_SETTEXT:
            if (const auto* text = message.data.As<CStringAbbr>()) SetTexts(*text, params_.rightText);
            break;
        case GM_SETRECT:
            LogPlace();
            break;
        case GM_REDRAW:
        case GM_SHOW:
            Update(message.code == GM_REDRAW && message.value);
            break;
        case GM_DISABLE:
        case GM_SETGRAYED:
            Update(true);
            break;
        case GM_SETTYPEFACE:
            params_.typeFace = params_.textBuffer.typeFace = message.data.As<CTypeFace>();
            break;
        default:
            break;
    }
    return false;
}

}  // namespace nfgui
