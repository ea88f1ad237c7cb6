#include "nfguilib/text/DrawText.h"

#include <algorithm>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/text/TextFitter.h"

namespace nfgui {
namespace {

using nfdraw::Faded;
using nfdraw::kAlphaMask;
using nfdraw::kColourMask;

constexpr Pixel kDebugOutlineColour = 0xF0F000;

// A fitted text in its rectangle.
struct CTextBlock {
    const CTextDrawParams& params;
    const CTypeFace& typeFace;
    std::string_view text;
    Rect rect;
    Rect clip;

    void Draw(CBitmapDC& target, Point shift, Pixel colour) const {
        const Rect area = rect.Moved(shift);
        const Rect visible = params.clip ? clip.Moved(shift) : target.GetRect();
        const auto aligned = [](int room, int size, auto align) { return (room - size) * static_cast<int>(align) / 2; };
        const auto drawLine = [&](std::string_view line, int y) {
            const int x = area.x + aligned(area.width, typeFace.GetTextWidth(line), params.horizontalAlign);
            typeFace.DrawLine(target, {x, y}, line, colour, visible);
        };
        if (params.lines == TextLines::One)
            return drawLine(text, area.y + aligned(area.height, typeFace.GetLineHeight(), params.verticalAlign));
        for (int y = area.y; const std::string_view line : SplitAt(text, '\n')) {
            drawLine(line, y);
            y += typeFace.GetLineHeight();
        }
    }

    // White on black, so that each colour byte is the coverage; with a margin all round.
    CBitmapDC MakeMask(int margin = 0) const {
        CBitmapDC mask(rect.Grown(Insets::All(margin)).GetSize());
        Draw(mask, Point{margin, margin} - rect.Origin(), kColourMask);
        return mask;
    }

    Point ShadowShift() const { return {typeFace.GetShadowOffset(), typeFace.GetShadowOffset()}; }
};

// Replaces the target's pixels under a mask by paint(coverage, pixel). The mask may hang over any edge.
template <class Paint>
void PaintThrough(CBitmapDC& target, Point at, const CBitmapDC& mask, Paint paint) {
    const Point to{std::max(at.x, 0), std::max(at.y, 0)};
    target.CombineWith(mask, Rect::At(to - at, {}), to,
                       [paint](Pixel shape, Pixel pixel) { return paint(nfdraw::GreenOf(shape), pixel); });
}

void CompositeThrough(CBitmapDC& target, Point at, const CBitmapDC& mask, Pixel premultiplied) {
    PaintThrough(target, at, mask,
                 [=](int coverage, Pixel pixel) { return nfdraw::Over(Faded(premultiplied, coverage), pixel); });
}

// The shape, one pixel fatter in the four directions.
CBitmapDC Dilated(const CBitmapDC& mask) {
    CBitmapDC fatter = mask;
    for (const Point shift : {Point{1, 0}, Point{-1, 0}, Point{0, 1}, Point{0, -1}})
        PaintThrough(fatter, shift, mask, [](int coverage, Pixel pixel) {
            return std::max(pixel, nfdraw::MakePixel(0, coverage, coverage, coverage));
        });
    return fatter;
}

void DrawInverting(CBitmapDC& target, const CTextBlock& block) {
    PaintThrough(target, block.rect.Origin(), block.MakeMask(),
                 [](int coverage, Pixel pixel) { return pixel ^ Faded(kColourMask, coverage); });
}

void DrawWithAlpha(CBitmapDC& target, const CTextBlock& block, Pixel colour, Pixel shadowColour) {
    const CBitmapDC mask = block.MakeMask();
    CompositeThrough(target, block.rect.Origin() + block.ShadowShift(), mask, shadowColour);
    CompositeThrough(target, block.rect.Origin(), mask, colour);
}

// The halo, not the text, begins at the rectangle's corner.
void DrawOutlined(CBitmapDC& target, const CTextBlock& block) {
    const CBitmapDC mask = block.MakeMask(block.params.outlineWidth);
    CBitmapDC halo = mask;
    for (int pass = 0; pass < block.params.outlineWidth; ++pass) halo = Dilated(halo);
    CompositeThrough(target, block.rect.Origin(), halo, block.params.backgroundColour);
    PaintThrough(target, block.rect.Origin(), mask, [colour = block.params.textColour](int coverage, Pixel pixel) {
        return nfdraw::SaturatedSum(Faded(colour, coverage), Faded(pixel, 255 - coverage));
    });
}

void DrawPlain(CBitmapDC& target, const CTextBlock& block) {
    if (block.params.shadow) block.Draw(target, block.ShadowShift(), SwapRedBlue(block.params.shadowColour));
    block.Draw(target, {}, SwapRedBlue(block.params.textColour));
}

// How far below the top of its box the text's rectangle begins.
int TopOffset(const CTextDrawParams& params, const FittedText& fitted) {
    const CTypeFace& typeFace = TypeFaceOrDefault(fitted.typeFace);
    const int leading = params.addLeading ? typeFace.GetYOffset() : 0;
    if (params.lines == TextLines::One || params.verticalAlign == VerticalAlign::Top) return leading;
    const int spare = params.box.height - CTextRuler{typeFace, params.shadow}.Measure(fitted.text).height;
    if (params.verticalAlign == VerticalAlign::Bottom) return leading + spare;
    const bool unwrappedLine = fitted.length >= 0 && fitted.text.find('\n') == std::string::npos;
    return leading + (unwrappedLine ? spare - 1 : spare) / 2;
}

}  // namespace

void CDrawText::DrawText(CBitmapDC& target, CTextDrawParams& params) {
    params.chosenLength = -1;
    params.shortened = false;
    if (params.box.width < 2 || params.box.height < 2 || (params.transparent && params.text.IsEmpty())) return;
    const FittedText fitted = FitTextToBox(params);
    params.chosenLength = fitted.length;
    params.shortened = fitted.shortened;

    const Rect box = params.box.Moved(params.offset);
    CTextBlock block{params, TypeFaceOrDefault(fitted.typeFace), fitted.text,
                     box.Shrunk({.top = TopOffset(params, fitted)}), box};
    const CGrabBitmap lock(target);
    if (!params.transparent) {
        const int shadow = params.shadow ? block.typeFace.GetShadowOffset() : 0;
        target.FillRect(block.rect.Grown({0, 0, shadow, shadow}), SwapRedBlue(params.backgroundColour));
    }
    if (params.ink == TextInk::Inverting) return DrawInverting(target, block);
    if (params.debugOutline) target.DrawPatternFrame(box, kDebugOutlineColour | kAlphaMask, 3, 2);
    if (params.ink == TextInk::WithAlpha) {
        const Pixel shadow = params.shadow ? SwapRedBlue(params.shadowColour) | kAlphaMask : 0;
        return DrawWithAlpha(target, block, SwapRedBlue(params.textColour) | kAlphaMask, shadow);
    }
    if (params.skin && fitted.typeFace) params.skin->AdjustTextRect(*fitted.typeFace, block.rect);
    if (params.ink == TextInk::Outlined) return DrawOutlined(target, block);
    DrawPlain(target, block);
}

Size CDrawText::GetTextSize(const CTextDrawParams& params, std::string_view text) {
    return CTextRuler{TypeFaceOrDefault(params.typeFace), params.shadow}.Measure(text);
}

void CDrawText::MeasureText(CTextDrawParams& params, std::string_view text) {
    params.box = Rect::At(params.box.Origin(), GetTextSize(params, text));
    params.lineCount = static_cast<int>(std::ranges::count(text, '\n')) + 1;
}

bool CDrawText::FitText(const CTextDrawParams& params, const CTypeFace* typeFace, Size room, std::string& wrapped) {
    return CTextRuler{TypeFaceOrDefault(typeFace), params.shadow}.Wrap(params.text, room, wrapped);
}

std::vector<std::string_view> CDrawText::SplitWords(std::string_view line) {
    return SplitIntoWords(line);
}

void CTextBuffer::Render(const CTextDrawParams& params) {
    bitmap_.Create(params.box.GetSize());
    const std::string text = params.text.Get(0);
    const Rect whole = bitmap_.GetRect();
    DrawWithAlpha(bitmap_, {params, TypeFaceOrDefault(params.typeFace), text, whole, whole}, ~Pixel{0}, kAlphaMask);
}

}  // namespace nfgui
