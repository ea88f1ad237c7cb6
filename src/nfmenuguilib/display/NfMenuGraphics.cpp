#include "nfmenuguilib/display/NfMenuGraphics.h"

#include <algorithm>

#include "nfguilib/controls/buttons/ButtonFace.h"

namespace nfgui {
namespace {

constexpr int kIndentPixelsPerStyle = 3;
constexpr double kSymbolWidthPerHeight = 0.9;

// The symbol at the right end of a line; None for a line that is not divided.
SkinPicture SymbolOf(MenuLineKind kind) {
    switch (kind) {
        case MenuLineKind::Selector:
            return SkinPicture::TriangleDown;
        case MenuLineKind::SubMenu:
            return SkinPicture::TriangleRight;
        case MenuLineKind::Action:
            return SkinPicture::Record;
        case MenuLineKind::Check:
            return SkinPicture::Confirm;
        case MenuLineKind::Edit:
            return SkinPicture::TextCursor;
        default:
            return SkinPicture::None;
    }
}

uint32_t FocusFlagOf(const CNfMenuLineContent& content) {
    return content.focused ? DrawFlag::kFocusRing : 0;
}

}  // namespace

void CNfMenuGraphics::Setup(const CNfMenuGraphicsSetup& setup) {
    setup_ = setup;
    frames_.clear();
}

int CNfMenuGraphics::GetLeftOffset() const {
    return kIndentPixelsPerStyle * setup_.styleIndex;
}

Rect CNfMenuGraphics::GetTextRect() const {
    return Rect::Of(setup_.lineSize).Shrunk({.left = GetLeftOffset()});
}

TextColourPair CNfMenuGraphics::GetColours(const CNfMenuLineContent& content) const {
    const CSkinColours& all = setup_.skin->GetColours();
    const CSkinTextColours& colours = content.kind == MenuLineKind::Plain ? all.text : all.button;
    if (content.invalid) return colours.highlighted;
    if (content.inactive) return colours.dimmed;
    if (content.modified) return colours.pressed;
    return content.customColours.value_or(colours.normal);
}

const CNfMenuBitmap& CNfMenuGraphics::GetFrame(const CNfMenuLineContent& content) {
    const auto [frame, isNew] = frames_.try_emplace({content.kind, content.ticked, content.inactive, content.focused});
    if (isNew) frame->second = DrawFrame(content);
    return frame->second;
}

CNfMenuBitmap CNfMenuGraphics::DrawFrame(const CNfMenuLineContent& content) const {
    const Size size = GetTextRect().GetSize();
    const SkinPicture symbol = SymbolOf(content.kind);
    const bool hasSymbol = symbol != SkinPicture::None;
    const bool showsSymbol = hasSymbol && (content.kind != MenuLineKind::Check || content.ticked);
    const bool isFramed = hasSymbol || content.kind == MenuLineKind::Framed;
    const FrameLayout layout = hasSymbol ? FrameLayout::HorizontalThreePart : FrameLayout::NineSlice;
    const int labelWidth = size.width - static_cast<int>(kSymbolWidthPerHeight * size.height * setup_.scale);

    CButtonFace face;
    face.Build({.skin = setup_.skin,
                .elementId = setup_.element,
                .size = size,
                .hasImage = showsSymbol,
                .bitmapId = symbol,
                .greyed = content.inactive,
                .faceLayout = layout,
                .indicatorWidth = labelWidth});
    CNfMenuBitmap frame{CBitmapDC(size), face.GetTextRect()};
    setup_.skin->DrawElement({.target = &frame.picture,
                              .alphaTarget = true,
                              .elementId = setup_.element,
                              .drawFlags = FocusFlagOf(content) | (isFramed ? 0 : DrawFlag::kNoFrame),
                              .dimmed = content.inactive && isFramed,
                              .overlay = showsSymbol ? &face.GetBitmap(false) : nullptr,
                              .layoutMode = layout,
                              .layoutExtent = labelWidth});
    return frame;
}

CNfMenuBitmap CNfMenuGraphics::DrawBar(const CNfMenuLineContent& content, bool full) const {
    const Size size = GetTextRect().GetSize();
    const uint32_t fill = DrawFlag::kOn | (content.inactive ? DrawFlag::kSecondOn : DrawFlag::kBright);
    CNfMenuBitmap bar{CBitmapDC(size), Rect::Of(size)};
    setup_.skin->ShrinkByFrame(bar.textArea, setup_.element, size);
    setup_.skin->DrawElement({.target = &bar.picture,
                              .alphaTarget = true,
                              .elementId = setup_.element,
                              .drawFlags = FocusFlagOf(content) | (full ? fill : 0),
                              .dimmed = content.inactive,
                              .indicator = BarPosition(content.barReference)});
    return bar;
}

int CNfMenuGraphics::BarPosition(float fraction) const {
    if (fraction < 0) return -1;
    const Size size = GetTextRect().GetSize();
    const Rect room = Rect::Of(size).Shrunk(setup_.skin->GetFrame(setup_.element, size).indicator);
    return room.x + static_cast<int>(std::min(fraction, 1.0f) * static_cast<float>(room.width));
}

}  // namespace nfgui
