#include "nfguilib/controls/buttons/ButtonFace.h"

#include <algorithm>

#include "nfdraw/StretchIcon.h"
#include "nfguilib/skins/SkinBase.h"

namespace nfgui {
namespace {

constexpr int kPressedLevel = 248;
constexpr int kGreyedLevel = 128;
constexpr int kPressShiftInPicture = 2;  // pixels of the picture, for a face without text

Size FitPicture(Size picture, Size room, const CButtonFaceParams& params) {
    constexpr double kRoundingSlack = 1e-6;
    const double width = picture.width * static_cast<double>(std::min(params.imageAspect, 1.0f));
    const double height = picture.height / static_cast<double>(std::max(params.imageAspect, 1.0f));
    if (width <= 0 || height <= 0) return {};
    const double scale = std::min(std::min(room.width / width, room.height / height) * params.imageScale, 1.0);
    return {static_cast<int>(width * scale + kRoundingSlack), static_cast<int>(height * scale + kRoundingSlack)};
}

void DrawScaled(CBitmapDC& target, const Rect& to, const CBitmapDC& picture, int level) {
    nfdraw::CStretchIcon scaled;
    scaled.Build(to, picture, {.level = level, .keepAspect = false});
    scaled.Draw(target);
}

Rect PictureArea(const CButtonFaceParams& params, const CControlBitmapLib& frame) {
    Rect area = Rect::Of(params.size).Shrunk(frame.contentMargins);
    if (params.faceLayout != FrameLayout::HorizontalThreePart) return area;
    const int sideWidth = area.Right() - frame.captionOffsets[0] - params.indicatorWidth;
    if (params.indicatorWidth >= sideWidth) area.x = params.indicatorWidth + frame.captionOffsets[2];
    area.width = std::min(params.indicatorWidth, sideWidth);
    return area;
}

}  // namespace

void CButtonFace::Build(const CButtonFaceParams& params) {
    const CSkinBase& skin = *params.skin;
    const CControlBitmapLib& frame = skin.GetFrame(params.elementId, params.size);
    size_ = params.size;
    normal_.Create(params.hasImage ? size_ : Size{});
    pressed_.Create(normal_.GetSize());
    if (params.hasImage) BuildPictures(params, PictureArea(params, frame));

    const CSkinTextColours& all = skin.GetColours().button;
    const TextColourPair& colours = params.greyed        ? all.dimmed
                                    : params.highlighted ? all.highlighted
                                    : params.flagged     ? all.pressed
                                                         : all.normal;
    text_.textColour = colours.text;
    text_.shadowColour = colours.shadow;
    text_.text = params.text;
    text_.box = Rect::Of(size_).Shrunk(frame.contentMargins);
    if (params.faceLayout == FrameLayout::HorizontalThreePart) {
        text_.box.width = params.indicatorWidth - frame.captionOffsets[0] - text_.box.x;
    }
    text_.skin = &skin;
    const int height = params.textHeight != 0 ? params.textHeight : text_.box.height;
    text_.typeFace = params.typeFace ? params.typeFace : skin.GetTypeFace(TypeFaceKind::kCaption, height);
}

void CButtonFace::BuildPictures(const CButtonFaceParams& params, const Rect& area) {
    const CSkinBitmap source = params.skin->GetBitmap(params.bitmapId, area.GetSize());
    if (!source.bitmap || source.block.IsEmpty()) return;
    const CBitmapDC picture = source.bitmap->Cropped(source.block);
    const Size size = FitPicture(picture.GetSize(), area.GetSize(), params);
    if (size.IsEmpty()) return;
    const Rect to = Rect::At({area.x + (area.width - size.width) / 2, area.y + (area.height - size.height) / 2}, size);
    const int level = params.greyed ? kGreyedLevel : kFullLevel;
    DrawScaled(normal_, to, picture, level);

    // Beside a text it moves by a pixel, as that does; alone, on a small button, by less.
    const bool hasText = !params.text.IsEmpty();
    const int shift = hasText ? 0 : kPressShiftInPicture;
    CBitmapDC pushed(picture.GetSize());
    pushed.CopyRect(picture, {}, {shift, shift});
    pushed.ScaleColour(kPressedLevel, kPressedLevel, kPressedLevel);
    DrawScaled(pressed_, to.Moved({hasText, hasText}), pushed, level);
}

Insets CButtonFace::GetMargins() const {
    return {text_.box.x, text_.box.y, size_.width - text_.box.Right(), size_.height - text_.box.Bottom()};
}

}  // namespace nfgui
