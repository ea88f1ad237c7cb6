#include "nfmenuguilib/display/MonoMenuLine.h"

#include <algorithm>

#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr Pixel kBlack = 0x000000, kGrey = 0x808080, kWhite = 0xFFFFFF;
constexpr int kMonoIndentPerStyle = 2;
constexpr int kIconPixels = 9;
constexpr int kIconPitchPixels = 10;

Rect FaceOf(const Rect& line) {
    return line.Shrunk({0, 1, 0, 1});
}

// The place in the strip of icons.
std::optional<int> IconOf(const CNfMenuLineContent& content) {
    switch (content.kind) {
        case MenuLineKind::Check:
            return content.ticked ? 2 : 0;
        case MenuLineKind::Edit:
            return 1;
        case MenuLineKind::Action:
            return 3;
        case MenuLineKind::Selector:
            return 4;
        case MenuLineKind::SubMenu:
            return 5;
        default:
            return std::nullopt;
    }
}

void PaintBar(CBitmapDC& target, const Rect& face, const CNfMenuLineContent& content) {
    const auto columnOf = [&](float fraction) {
        return face.x + static_cast<int>(std::clamp(fraction, 0.0f, 1.0f) * static_cast<float>(face.width));
    };
    target.FillRect(face, kBlack);
    target.FillRect({face.x, face.y, columnOf(content.barValue) - face.x, face.height}, kWhite);
    if (content.barReference < 0) return;

    const int mark = columnOf(content.barReference);
    for (const Rect& row : {Rect{mark - 1, face.Bottom() - 2, 2, 1}, Rect{mark - 2, face.Bottom() - 1, 4, 1}}) {
        target.Transform(row.Intersection(face), [](Pixel pixel) { return pixel ^ kWhite; });
    }
}

// Returns what is left for the text.
Rect PaintGround(CBitmapDC& target, const Rect& face, const CNfMenuLineContent& content, const CBitmapDC& icons) {
    if (content.kind == MenuLineKind::Bar) {
        PaintBar(target, face, content);
        return face;
    }
    const bool isDark = content.dark || (content.kind == MenuLineKind::Plain && content.text.IsEmpty());
    target.FillRect(face, isDark ? kBlack : kWhite);
    const std::optional<int> icon = IconOf(content);
    if (!icon) return face;

    const Point corner = {face.Right() - kIconPixels, face.y + (face.height - icons.GetHeight()) / 2};
    CGuiUtil::Blit(target, corner, icons, {*icon * kIconPitchPixels, 0, kIconPixels, icons.GetHeight()});
    target.FillRect({face.Right() - kIconPitchPixels, face.y, 1, face.height}, kBlack);
    return face.Shrunk({.right = kIconPitchPixels});
}

}  // namespace

void PaintMonoMenuLine(CBitmapDC& target, const Rect& line, const CNfMenuLineContent& content, const CBitmapDC& icons,
                       CTextDrawParams& text) {
    const int indent = kMonoIndentPerStyle * std::max(content.styleIndex, 0);
    const Rect face = FaceOf(line);
    target.FillRect(face, kBlack);

    const Rect room = PaintGround(target, face.Shrunk({.left = indent}), content, icons);
    text.box = room.Grown({.top = 1});  // the typeface's first row is empty
    text.shadow = false;
    text.ink = TextInk::Inverting;
    CDrawText::DrawText(target, text);
    if (content.inactive) target.DrawHLine(room.x, room.Right(), room.Centre().y, kWhite);
}

void PaintMonoMenuFocus(CBitmapDC& target, const Rect& line) {
    for (const int distance : {1, 2}) target.DrawFrame(FaceOf(line).Grown(Insets::All(distance)), kGrey);
}

}  // namespace nfgui
