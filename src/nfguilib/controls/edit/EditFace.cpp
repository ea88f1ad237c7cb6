#include "nfguilib/controls/edit/EditFace.h"

#include <algorithm>
#include <utility>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/controls/edit/EditBoxParams.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr int kIndent = 4;  // of label and text, from the frame's sides
constexpr int kLeastLabelRoom = 30;
constexpr int kLinesForLabelOnTop = 4;
constexpr int kTopLabelDesignGap = 3;
constexpr Pixel kLabelColour = 0xA0FFFFFF;

// A box of several lines starts a little lower the taller it is.
int GetTopInset(int innerHeight) {
    return std::clamp((innerHeight - 20) / 10, 0, 10);
}

std::string ChooseLabel(const CStringAbbr& label, const CTextDrawParams& style, int room) {
    for (const std::string& each : label.Variants) {
        if (each.find('\n', 1) == std::string::npos && CDrawText::GetTextSize(style, each).width <= room) return each;
    }
    return label.GetShortest();
}

Rect FindDifference(const CBitmapDC& a, const CBitmapDC& b) {
    Rect area;
    for (int y = 0; y < a.GetHeight(); ++y) {
        for (int x = 0; x < a.GetWidth(); ++x) {
            if (a.GetPixel(x, y) != b.GetPixel(x, y)) area = area.Union({x, y, 1, 1});
        }
    }
    return area;
}

bool IsSelected(Pixel ink) {
    return nfdraw::AlphaOf(ink) != 0;
}

}  // namespace

void CEditFace::Arrange(const CSkinBase& skin, const CEditBoxParams& params, Size size) {
    skin_ = &skin;
    hasKeyboardSign_ = !params.readOnly;
    label_.typeFace = params.typeFace ? params.typeFace : skin.GetTypeFace(TypeFaceKind::kUnsmoothed);
    const Insets& frame = skin.GetFrame(Element::EditBox, size).contentMargins;
    const Rect inside = Rect::Of(size).Shrunk(frame);
    Insets insets = PlaceLabel(params, size, frame);
    insets.left += kIndent;
    insets.right += kIndent;
    if (!params.multiLine || !params.topAlignMultiLine) {
        const int centring = (inside.height - GetTypeFaceHeight(GetTypeFace())) / 2;
        insets.top += centring;
        if (params.multiLine) insets.bottom = centring;
    } else if (insets.top == 0) {
        insets.top = GetTopInset(inside.height);
    }
    textArea_ = inside.Shrunk(params.textMargins).Shrunk(insets).Intersection(Rect::Of(size));
}

// Returns the room that the label takes from the text.
Insets CEditFace::PlaceLabel(const CEditBoxParams& params, Size size, const Insets& frame) {
    label_.text.Clear();
    if (params.label.IsEmpty()) return {};
    label_.lines = TextLines::AsGiven;
    label_.fit = TextFit::Keep;
    label_.horizontalMargin = 0;
    label_.horizontalAlign = HorizontalAlign::Left;

    const Rect inside = Rect::Of(size).Shrunk(frame);
    const bool isOnTop = params.multiLine && kLinesForLabelOnTop * GetTypeFaceHeight(GetTypeFace()) < inside.height;
    const int room = isOnTop ? inside.width : std::min(std::max(kLeastLabelRoom, size.width / 3), size.width / 2);
    const std::string text = ChooseLabel(params.label, label_, room);
    const Size textSize = CDrawText::GetTextSize(label_, text);
    const Rect area = inside.Shrunk(params.textMargins);
    label_.text = text;
    label_.verticalAlign = isOnTop ? VerticalAlign::Bottom : VerticalAlign::Centre;
    if (isOnTop) {
        const int height = frame.top + CDPI::Scaled(kTopLabelDesignGap) + textSize.height;
        label_.box = {area.x + kIndent, 0, textSize.width, height};
        return {.top = height};
    }
    label_.box = {area.x + kIndent, area.y, textSize.width, area.height};
    return {.left = textSize.width};
}

void CEditFace::PrepareBackground(CBitmapDC ground) {
    ground_ = std::move(ground);
    background_ = ground_;
    if (ground_.IsEmpty()) return;
    skin_->DrawElement({.target = &background_, .elementId = Element::EditBox, .keyboardSign = false});
    const CSkinEditColours& colours = skin_->GetColours().edit;
    const Pixel colour = skin_->IsMono() ? colours.text : OverGround(kLabelColour, ground_.GetRect().Centre());
    label_.textColour = SwapRedBlue(colour & nfdraw::kColourMask);
    label_.shadow = !skin_->IsMono();
    CDrawText::DrawText(background_, label_);

    withSign_ = ground_;
    skin_->DrawElement({.target = &withSign_, .elementId = Element::EditBox, .keyboardSign = hasKeyboardSign_});
    CDrawText::DrawText(withSign_, label_);
    signArea_ = FindDifference(background_, withSign_);
}

// The keyboard sign gives way to text.
bool CEditFace::IsSignCovered(const CBitmapDC& ink) const {
    const Rect area = signArea_.Moved(Point{} - textArea_.Origin()).Intersection(ink.GetRect());
    for (int y = area.y; y < area.Bottom(); ++y) {
        for (int x = area.x; x < area.Right(); ++x) {
            if (ink.GetPixel(x, y) != 0) return true;
        }
    }
    return false;
}

void CEditFace::Compose(CBitmapDC& picture, const EditRenderInfo& text, const State& state) const {
    picture = IsSignCovered(text.ink) ? background_ : withSign_;
    if (textArea_.IsEmpty() || !picture.GetRect().Contains(textArea_)) return;
    const CSkinEditColours& colours = skin_->GetColours().edit;
    const Point origin = textArea_.Origin();
    const Pixel selection = state.isFocused ? colours.selectionFocused : colours.selectionUnfocused;
    for (int y = 0; y < textArea_.height; ++y) {
        for (int x = 0; x < textArea_.width; ++x) {
            const Point at = origin + Point{x, y};
            if (IsSelected(text.ink.GetPixel(x, y))) picture.Row(at.y)[at.x] = OverGround(selection, at);
        }
    }
    const Pixel shadow = state.isDisabled ? colours.disabledShadow : colours.shadow;
    DrawInk(picture, text.ink, origin + Point{1, 1}, shadow, colours.selectedShadow);
    DrawInk(picture, text.ink, origin, state.isDisabled ? colours.disabledText : colours.text, colours.selectedText);
    if (state.showsCaret) DrawCaret(picture, text);
}

void CEditFace::DrawInk(CBitmapDC& picture, const CBitmapDC& ink, Point at, Pixel plain, Pixel selected) const {
    picture.CombineWith(ink, {}, at, [=](Pixel each, Pixel under) {
        const int coverage = nfdraw::BlueOf(each);
        return coverage == 0 ? under : nfdraw::Mixed(IsSelected(each) ? selected : plain, under, coverage);
    });
}

void CEditFace::DrawCaret(CBitmapDC& picture, const EditRenderInfo& text) const {
    const CSkinEditColours& colours = skin_->GetColours().edit;
    const Rect caret = text.caret.Intersection(text.ink.GetRect());
    for (int y = caret.y; y < caret.Bottom(); ++y) {
        for (int x = caret.x; x < caret.Right(); ++x) {
            const Pixel ink = text.ink.GetPixel(x, y);
            const bool isOverText = nfdraw::BlueOf(ink) >= 128;
            const Pixel colour = IsSelected(ink)
                                     ? (isOverText ? colours.caretOverSelectedText : colours.caretOverSelection)
                                     : (isOverText ? colours.caretOverText : colours.caret);
            const Point at = textArea_.Origin() + Point{x, y};
            picture.SetPixel(at.x, at.y, OverGround(colour, at));
        }
    }
}

// A translucent colour takes the place of the box's face, and lets the window's ground shine through.
Pixel CEditFace::OverGround(Pixel colour, Point at) const {
    return nfdraw::Over(nfdraw::Premultiplied(colour), ground_.GetPixel(at.x, at.y));
}

}  // namespace nfgui
