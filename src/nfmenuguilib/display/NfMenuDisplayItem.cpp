#include "nfmenuguilib/display/NfMenuDisplayItem.h"

#include <algorithm>

#include "nfguilib/frames/MainWindowGL.h"
#include "nfguilib/text/DrawText.h"
#include "nfmenuguilib/display/MonoMenuLine.h"
#include "nfmenuguilib/display/NfMenuDisplay.h"
#include "nfmenuguilib/tree/NfMenu.h"

namespace nfgui {
namespace {

constexpr int kTextMarginPixels = 2;  // both sides together

CTextDrawParams DescribeText(const CNfMenuLineContent& content, const CNfMenuFonts& fonts) {
    CTextDrawParams text;
    text.text = content.text;
    text.typeFace = &fonts.line;
    text.skin = &fonts;
    text.horizontalAlign = content.horizontalAlign;
    text.verticalAlign = content.verticalAlign;
    text.lines = TextLines::AsGiven;
    text.horizontalMargin = kTextMarginPixels;
    text.fit = TextFit::ShrinkThenShorten;
    text.cutsWords = true;
    return text;
}

bool NeedsHint(const CNfMenuLineContent& content, const CTextDrawParams& drawn) {
    return content.focused &&
           (content.alwaysHint || drawn.chosenLength > content.hintLevel || (content.hintWhenCut && drawn.shortened));
}

}  // namespace

void CNfMenuDisplayItem::Setup(const Rect& rect) {
    rect_ = rect;
    ResetBarCache();
}

void CNfMenuDisplayItem::SetContent(const CNfMenuLineContent& content) {
    CNfMenu* const menu = display_.GetSetup().menu;
    if (rect_.IsEmpty() || !display_.IsOpen() || (menu && !menu->IsDrawingEnabled())) return;

    CTextDrawParams text = DescribeText(content, display_.GetFonts());
    {
        CBitmapDC& target = *display_.GetSetup().window->GetPhysicalWindow().GetBitmap();
        const CGrabBitmap grab(target);
        if (display_.IsMono()) {
            PaintInMono(target, content, text);
        } else {
            PaintInColour(target, content, text);
        }
    }
    display_.Present(rect_);
    cutText_ = text.shortened ? content.text.GetShortest() : "";
    if (menu && NeedsHint(content, text)) {
        menu->ShowHint(content.hintText.empty() ? content.text.GetLongestText() : content.hintText);
    }
}

void CNfMenuDisplayItem::PaintInMono(CBitmapDC& target, const CNfMenuLineContent& content, CTextDrawParams& text) {
    PaintMonoMenuLine(target, rect_, content, display_.monoIcons_, text);
    if (content.focused) display_.monoFocus_ = rect_;
    if (display_.monoFocus_) PaintMonoMenuFocus(target, *display_.monoFocus_);
}

void CNfMenuDisplayItem::PaintInColour(CBitmapDC& target, const CNfMenuLineContent& content, CTextDrawParams& text) {
    display_.RestoreGround(rect_);
    CNfMenuGraphics& style = display_.GetStyle(content.styleIndex);
    const Point origin = {rect_.x + style.GetLeftOffset(), rect_.Bottom() - style.GetTextRect().height};
    if (content.kind == MenuLineKind::Bar) {
        text.box = PaintBar(target, content, style, origin).Moved(origin);
    } else {
        const CNfMenuBitmap& frame = style.GetFrame(content);
        CGuiUtil::Blit(target, origin, frame.picture);
        text.box = frame.textArea.Moved(origin);
    }
    const TextColourPair colours = style.GetColours(content);
    text.textColour = colours.text;
    text.shadowColour = colours.shadow;
    CDrawText::DrawText(target, text);
}

// The full bar up to the value and the empty one behind it. Returns the room for the text.
Rect CNfMenuDisplayItem::PaintBar(CBitmapDC& target, const CNfMenuLineContent& content, const CNfMenuGraphics& style,
                                  Point origin) {
    const BarKey key = {content.barReference, content.focused, content.inactive, content.styleIndex};
    if (barKey_ != key) {
        emptyBar_ = style.DrawBar(content, false);
        fullBar_ = style.DrawBar(content, true);
        barKey_ = key;
    }
    const auto [width, height] = emptyBar_.picture.GetSize();
    const int cut = std::max(style.BarPosition(content.barValue), 0);
    if (cut > 0) CGuiUtil::Blit(target, origin, fullBar_.picture, {0, 0, cut, height});
    if (cut < width) CGuiUtil::Blit(target, origin + Point{cut, 0}, emptyBar_.picture, {cut, 0, width - cut, height});
    return emptyBar_.textArea;
}

}  // namespace nfgui
