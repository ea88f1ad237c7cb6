#include "nfguivis/meters/objects/BaselineText.h"

namespace nfgui {

// The skins' faces have a sixth of their height below the baseline.
int GetAscent(const CTypeFace* font) {
    const int height = TypeFaceOrDefault(font).GetLineHeight();
    return height - (height + 3) / 6;
}

void DrawBaselineText(CBitmapDC& target, Point anchor, HorizontalAlign align, std::string_view text,
                      const BaselineTextStyle& style, const Rect& clip) {
    const CTypeFace& font = TypeFaceOrDefault(style.font);
    const int width = font.GetTextWidth(text);
    const int before = align == HorizontalAlign::Left ? 0 : align == HorizontalAlign::Centre ? width / 2 : width;
    const Point corner = anchor - Point{before, GetAscent(style.font)};
    if (style.shadow) font.DrawLine(target, corner + Point{1, 1}, text, style.shadowColour, clip);
    font.DrawLine(target, corner, text, style.colour, clip);
}

}  // namespace nfgui
