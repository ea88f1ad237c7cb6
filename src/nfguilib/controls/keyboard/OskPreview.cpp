#include "nfguilib/controls/keyboard/OskPreview.h"

#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr Pixel kOpaqueBlack = 0xFF000000;
constexpr int kDarkeningLevel = 240;
constexpr int kRim = 4;  // the face inside it is opaque behind the character

int ChooseTypeFaceKind(int keyWidth) {
    return keyWidth >= 71 ? 22 : keyWidth >= 51 ? 23 : 24;
}

}  // namespace

void COskPreview::Show(CPhysicalWindow& owner, const CSkinBase& skin, const Rect& keyOnScreen,
                       const std::string& label) {
    Hide();
    if (keyOnScreen.IsEmpty()) return;
    skin_ = &skin;
    label_ = label;
    CPhysicalWindowParams params;
    params.rect = keyOnScreen.Grown({.top = keyOnScreen.height});
    params.parentWindow = &owner;
    params.noActivatePopup = true;
    params.perPixelAlpha = true;
    params.movable = false;
    params.trackMouse = false;
    window_.SetMessageCallback(this);
    window_.Create(params);
}

bool COskPreview::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_CREATE) Paint();
    return false;
}

void COskPreview::Paint() {
    CBitmapDC& picture = *window_.GetBitmap();
    const int width = picture.GetWidth();
    const int keyHeight = picture.GetHeight() / 2;
    if (skin_->IsMono()) {
        picture.Clear(kOpaqueBlack);  // as a held key is
    } else {
        picture.Clear(0);
        skin_->DrawElement(
            {.target = &picture, .alphaTarget = true, .elementId = Element::Key, .drawFlags = DrawFlag::kPreviewKey});
        picture.ScaleColour(kDarkeningLevel, kDarkeningLevel, kDarkeningLevel);
    }

    CTextDrawParams text;
    text.text = label_;
    text.box = {0, 0, width, keyHeight + 2};
    text.typeFace = skin_->GetTypeFace(ChooseTypeFaceKind(width));
    CDrawText::DrawText(picture, text);
    picture.SetAlpha(Rect::FromEdges(kRim, kRim, width - kRim, keyHeight - 2), 255);
    window_.Present();
}

}  // namespace nfgui
