#include "Sheet.h"

#include <algorithm>
#include <utility>

#include "nfdraw/StretchIcon.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr Pixel kDesktopColour = 0x30343A;

int Gap() {
    return CDPI::Scaled(5);
}

CTextDrawParams MakeText(const Rect& box, const std::string& text, TextColourPair colours, const CTypeFace* typeFace) {
    CTextDrawParams params;
    params.box = box;
    params.text = text;
    params.textColour = colours.text;
    params.shadowColour = colours.shadow;
    params.typeFace = typeFace;
    return params;
}

}  // namespace

void CPictureWindow::SetTitleBackgrounds(const CBitmapDC& active, const CBitmapDC& inactive) {
    activeTitle_ = active;
    inactiveTitle_ = inactive;
}

void CPictureWindow::DrawFrame(const CSkinBase& skin, const CSkinWindowParams& params, const std::string& title,
                               bool active) {
    skin.DrawWindowBackground(*this, params);
    if (activeTitle_.IsEmpty()) return;
    buffer_.CopyRect(active ? activeTitle_ : inactiveTitle_, {}, {});

    const CTitleBarMetrics metrics = skin.GetTitleBarMetrics(buffer_.GetSize(), params.frameStyle);
    const TitleLook& look = active ? metrics.active : metrics.inactive;
    nfdraw::CStretchIcon logo;
    logo.Build(metrics.logo, LoadPicture("mark"), {.level = look.iconLevel});
    logo.Draw(buffer_);
    CTextDrawParams caption = MakeText(metrics.captionBox.Shrunk({.left = metrics.logoAdvance}), title,
                                       {look.titleColour, look.titleShadow}, skin.GetTypeFace(metrics.captionTypeFace));
    caption.horizontalAlign = look.horizontalAlign;
    CDrawText::DrawText(buffer_, caption);

    CSheet sheet(skin, buffer_, buffer_.GetRect());
    Rect button = Rect::At({metrics.buttonsRight - metrics.buttonSize.width, metrics.buttonsTop}, metrics.buttonSize);
    for (const SkinPicture symbol : {SkinPicture::Close, SkinPicture::Maximise, SkinPicture::Minimise}) {
        sheet.DrawElement(
            button,
            {.elementId = metrics.buttonElement, .drawFlags = DrawFlag::kLight, .drawLevel = metrics.buttonDrawLevel});
        Rect inside = button;
        skin.ShrinkByFrame(inside, metrics.buttonElement, button.GetSize());
        sheet.DrawPicture(inside, symbol, metrics.buttonImageScale);
        button.x -= button.width + metrics.buttonGap;
    }
}

CBitmapDC CPictureWindow::GetPicture() const {
    CBitmapDC picture = buffer_;
    picture.CombineWith(whenCut_, {}, {},
                        [](Pixel cut, Pixel pixel) { return cut == kShapeKeyColour ? kDesktopColour : pixel; });
    return picture;
}

CSheet::CSheet(const CSkinBase& skin, CBitmapDC& target, const Rect& area)
    : skin(skin), target(target), area_(area), next_(area.Origin()) {}

Rect CSheet::Place(Size size) {
    return PlacePixels({CDPI::Scaled(size.width), CDPI::Scaled(size.height)});
}

Rect CSheet::PlacePixels(Size size) {
    if (next_.x + size.width > area_.Right()) NewRow();
    const Rect place = Rect::At(next_, size);
    next_.x += size.width + Gap();
    rowHeight_ = std::max(rowHeight_, size.height);
    return place;
}

void CSheet::NewRow() {
    if (rowHeight_ > 0) next_ = {area_.x, next_.y + std::exchange(rowHeight_, 0) + Gap()};
}

void CSheet::OnPanel(int height, const std::function<void()>& draw) {
    NewRow();
    const Rect whole = area_, panel{area_.x, next_.y, area_.width, CDPI::Scaled(height)};
    DrawElement(panel, {.elementId = Element::Panel});
    area_ = panel.Shrunk(Insets::All(CDPI::Scaled(8)));
    next_ = area_.Origin();
    onPanel_ = true;
    draw();
    onPanel_ = false;
    area_ = whole;
    next_ = {whole.x, panel.Bottom() + Gap()};
    rowHeight_ = 0;
}

void CSheet::DrawElement(const Rect& rect, CSkinDrawParams request, const std::string& caption) {
    const CSkinTextColours& colours = skin.GetColours().button;
    const bool isChosen = (request.drawFlags & (DrawFlag::kOn | DrawFlag::kBright)) == DrawFlag::kOn;  // not a bar
    const TextColourPair pair = request.dimmed                           ? colours.dimmed
                                : request.drawFlags & DrawFlag::kWarning ? colours.highlighted
                                : isChosen                               ? colours.pressed
                                                                         : colours.normal;
    Rect box = Rect::Of(rect.GetSize());
    skin.ShrinkByFrame(box, request.elementId, rect.GetSize());
    if (request.layoutMode == FrameLayout::HorizontalThreePart) box.width = request.layoutExtent - box.x;
    CTextDrawParams text = MakeText(box, caption, pair, skin.GetTypeFace(TypeFaceKind::kCaption, box.height));
    text.skin = &skin;
    request.target = &target;
    request.rect = rect;
    request.caption = &text;
    skin.DrawElement(request);
}

void CSheet::DrawText(const Rect& rect, const std::string& text, TextColourPair colours, const CTypeFace* typeFace) {
    CTextDrawParams params =
        MakeText(rect, text, colours, typeFace ? typeFace : skin.GetTypeFace(TypeFaceKind::kCaption));
    params.horizontalAlign = HorizontalAlign::Left;
    CDrawText::DrawText(target, params);
}

void CSheet::DrawPicture(const Rect& rect, SkinPicture picture, float scale) {
    const CSkinBitmap found = skin.GetBitmap(picture, rect.GetSize());
    nfdraw::CStretchIcon icon;
    icon.Build(rect, *found.bitmap, {.from = found.block, .scale = scale});
    icon.Draw(target);
}

}  // namespace nfgui
