#include "nfmenuguilib/display/NfMenuDisplay.h"

#include <algorithm>
#include <utility>

#include "nfguilib/controls/scrolling/ScrollBarControl.h"
#include "nfguilib/frames/MainWindowGL.h"
#include "nfguilib/graphics/Pictures.h"
#include "nfguilib/layout/SpaceEvenly.h"

namespace nfgui {
namespace {

constexpr int kLeastLinePixels = 16;  // on a colour skin
constexpr double kGapPerLineHeight = 0.2;
constexpr int kLeastLinesForTallHeader = 8;
constexpr uint32_t kHintMs = 7000;
constexpr int kHintMarginPixels = 5;
constexpr Point kCornerHintOffset = {-20, 5};  // from the window's top right corner

}  // namespace

CNfMenuDisplay::CNfMenuDisplay() : scrollBar_(std::make_unique<CScrollBarControl>()) {}
CNfMenuDisplay::~CNfMenuDisplay() = default;

bool CNfMenuDisplay::IsOpen() const {
    return setup_.window && setup_.window->IsCreated();
}

// --- Layout ----------------------------------------------------------------------------------------------------------

void CNfMenuDisplay::Setup(const CNfMenuDisplaySetup& setup) {
    setup_ = setup;
    isMono_ = setup_.window->GetSkin()->IsMono();
    if (isMono_ && monoIcons_.IsEmpty()) monoIcons_ = Premultiplied(LoadPicture("mono-small_symbols"));
    styles_.resize(static_cast<size_t>(std::max(setup_.styleCount, 1)));
    RebuildLines();
}

void CNfMenuDisplay::RebuildLines() {
    if (!IsOpen()) return;
    const int height = std::max(setup_.listRect.height, 0);
    lineCount_ = std::max(isMono_ ? setup_.lineCount : std::min(setup_.lineCount, height / kLeastLinePixels), 1);
    const int lineHeight = height / lineCount_;
    if (isMono_) {
        fonts_.CreateForMono(lineCount_);
    } else {
        fonts_.CreateForColour(height, lineHeight, setup_.element == Element::CaptionButton);
    }
    LayOutLines(lineHeight);

    CNfMenuGraphicsSetup style = {.skin = setup_.window->GetSkin(),
                                  .lineSize = GetLine(lineCount_ - 1)->GetRect().GetSize(),
                                  .scale = setup_.scale,
                                  .element = setup_.element};
    for (CNfMenuGraphics& each : styles_) {
        each.Setup(style);
        ++style.styleIndex;
    }
    ResetScrollBar();
}

// Monochrome lines overlap by a row; the others have a gap above them.
void CNfMenuDisplay::LayOutLines(int lineHeight) {
    for (CNfMenuDisplayItem& line : lines_) line.Setup({});
    while (static_cast<int>(lines_.size()) < lineCount_) lines_.emplace_back(*this);

    const int gap = isMono_ ? -1 : static_cast<int>(lineHeight * kGapPerLineHeight);
    const CLayout_SpaceEvenly_Down cells(setup_.listRect.Shrunk({.bottom = gap}), lineCount_, gap, isMono_);
    for (int index = 0; index < lineCount_; ++index) {
        const Rect cell = cells.GetCell(index);
        const bool isTall = index == 0 && !isMono_ && lineCount_ >= kLeastLinesForTallHeader;
        GetLine(index)->Setup(isTall ? cell.Grown({.bottom = gap * 7 / 10}) : cell.Moved({0, gap}));
    }
}

CNfMenuDisplayItem* CNfMenuDisplay::GetLine(int index) {
    return index >= 0 && index < lineCount_ ? &lines_[static_cast<size_t>(index)] : nullptr;
}

CNfMenuGraphics& CNfMenuDisplay::GetStyle(int index) {
    return styles_[std::min(static_cast<size_t>(std::max(index, 0)), styles_.size() - 1)];
}

// --- Painting --------------------------------------------------------------------------------------------------------

void CNfMenuDisplay::RestoreGround(const Rect& area) {
    CBitmapDC& target = *setup_.window->GetPhysicalWindow().GetBitmap();
    const CGrabBitmap grab(target);
    const Rect inside = area.Intersection(target.GetRect());
    if (!inside.IsEmpty()) target.CopyRect(setup_.window->GetManager().GetBackBuffer(), inside, inside.Origin());
}

void CNfMenuDisplay::Present(const Rect& area) {
    if (!isPaintingAll_) setup_.window->GetManager().PresentRect(area);
}

// The frame of a monochrome line's focus lies outside the line, so the whole area is cleared.
void CNfMenuDisplay::BeginPaint() {
    monoFocus_.reset();
    isPaintingAll_ = isMono_ && !isSuppressed_ && IsOpen();
    if (isPaintingAll_) RestoreGround(setup_.areaRect);
}

void CNfMenuDisplay::EndPaint() {
    if (!std::exchange(isPaintingAll_, false) || !IsOpen()) return;
    scrollBar_->Redraw();
    Present(setup_.areaRect);
}

// --- Scroll bar ------------------------------------------------------------------------------------------------------

void CNfMenuDisplay::SetScrollRange(int first, int visible, int total) {
    if (scrollBar_->IsCreated()) return scrollBar_->SetScrollInfo(first, visible, total, true);
    if (!IsOpen() || setup_.scrollBarRect.IsEmpty()) return;
    CScrollBarControlParams params;
    params.manager = &setup_.window->GetManager();
    params.rect = setup_.scrollBarRect;
    params.interactive = false;
    params.position = first;
    params.page = visible;
    params.total = total;
    scrollBar_->Create(params);
    scrollBar_->Present();
}

void CNfMenuDisplay::ClearScrollBar() {
    if (scrollBar_->IsCreated() && !isSuppressed_) {
        RestoreGround(setup_.scrollBarRect);
        Present(setup_.scrollBarRect);
    }
    ResetScrollBar();
}

void CNfMenuDisplay::ResetScrollBar() {
    scrollBar_->Destroy();
}

// --- Hints. The tooltip's owner is only a token, for which the scroll bar serves -------------------------------------

void CNfMenuDisplay::ShowHint(const CNfMenuLine& line, const std::string& text, const CNfMenuHintOptions& options) {
    if (!IsOpen() || text.empty()) return;
    const Rect window = setup_.window->GetPhysicalWindow().GetWindowRect();
    const Rect onScreen = static_cast<const CNfMenuDisplayItem&>(line).GetRect().Moved(window.Origin());
    Rect bounds = window.Shrunk({.right = kHintMarginPixels, .bottom = kHintMarginPixels});
    if (options.limitToLine) bounds.width = onScreen.x - bounds.x;

    CToolTipParams hint = {.text = text,
                           .position = {onScreen.x, onScreen.Centre().y},
                           .anchor = ToolTipAnchor::Left,
                           .bounds = bounds,
                           .typeFace = options.useFirstFont ? fonts_.GetFirstSmaller() : &fonts_.line,
                           .hAlign = options.horizontalAlign,
                           .vAlign = options.verticalAlign,
                           .displayTimeMs = kHintMs,
                           .closeOnMove = false};  // to the system, the knob is a mouse
    for (const CTypeFace* face = hint.typeFace; (face = fonts_.GetSmallerTypeFace(face));) {
        hint.fallbackFaces.push_back(face);
    }
    if (options.topRight) {
        hint.position = Point{window.Right(), window.y} + kCornerHintOffset;
        hint.anchor = ToolTipAnchor::TopRight;
    }
    setup_.window->GetManager().ShowToolTip(scrollBar_.get(), hint);
}

void CNfMenuDisplay::DismissHint() {
    if (IsOpen()) setup_.window->GetManager().HideToolTipFor(scrollBar_.get());
}

}  // namespace nfgui
