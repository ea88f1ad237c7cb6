#include "nfguilib/windows/ToolTip.h"

#include <algorithm>
#include <cstdlib>

#include "nfcommonlib/data/numbers/Colours.h"
#include "nfguilib/messages/GuiSession.h"
#include "nfguilib/skins/SkinBase.h"
#include "nfguilib/text/DrawText.h"

namespace nfgui {
namespace {

constexpr int kWatchTimerId = 73;
constexpr int kWatchMs = 20;
constexpr int kDismissDesignPixels = 25;

constexpr Insets kPadding = {4, 2, 5, 5};  // around the text, with border and shadow
constexpr int kShadowPixels = 2;
constexpr Pixel kSeeThrough = 0xFF00FF;
constexpr int kAnyHeight = 999999;

// Its box is the text's size, at the origin.
CTextDrawParams LayOutText(const CToolTipParams& request) {
    CTextDrawParams text;
    text.text = request.text;
    text.typeFace = request.typeFace;
    text.skin = request.skin;
    text.horizontalAlign = request.hAlign;
    text.verticalAlign = request.vAlign;
    text.lines = TextLines::AsGiven;
    text.shadow = false;
    text.fit = TextFit::Keep;
    text.horizontalMargin = 0;
    CDrawText::MeasureText(text);
    if (!request.bounds) return text;

    const Rect room = request.bounds->Shrunk(kPadding);
    for (auto next = request.fallbackFaces.begin();; ++next) {
        if (text.box.width > request.bounds->width) {
            std::string wrapped;
            CDrawText::FitText(text, text.typeFace, {room.width, kAnyHeight}, wrapped);
            text.text = wrapped;
            CDrawText::MeasureText(text);
            return text;
        }
        const bool fits = text.box.width <= room.width && text.box.height <= room.height;
        if (fits || next == request.fallbackFaces.end()) return text;
        text.typeFace = *next;
        CDrawText::MeasureText(text);
    }
}

Rect PlaceBox(const CToolTipParams& request, Size textSize) {
    const Size size = Rect::Of(textSize).Grown(kPadding).GetSize();
    const auto [width, height] = size;
    const int middle = (height - kPadding.bottom) / 2;
    const Point anchors[] = {{0, 0},          {width, 0},          {width, middle},      {0, height},
                             {width, height}, {width / 2, height}, {width / 2, -height}, {0, middle}};
    const auto index = static_cast<size_t>(request.anchor);
    return Rect::At(index < std::size(anchors) ? request.position - anchors[index] : Point{}, size);
}

}  // namespace

void CToolTip::Show(const CToolTipParams& request) {
    releasedButtons_ = 0;
    if (!IsShown()) Hide();  // one that HideLater has left
    if (IsShown() && request.text == current_.text && request.position == current_.position) return;
    current_ = request;
    text_ = LayOutText(request);
    const Rect box = PlaceBox(request, text_.box.GetSize());
    IsShown() ? Renew(box) : Open(box);
}

void CToolTip::Change(const std::string& from, const std::string& to) {
    if (!IsShown() || current_.text != from || from == to) return;
    current_.text = to;
    text_ = LayOutText(current_);
    Renew(PlaceBox(current_, text_.box.GetSize()));
}

void CToolTip::HideLater() {
    window_.Show(false);
    window_.PostDestroy();
}

OffMonitorEdges CToolTip::TestFit(const CToolTipParams& request) {
    const Rect box = PlaceBox(request, LayOutText(request).box.GetSize());
    return GetEdgesOutside(box, GetPlacementArea(request.bounds.value_or(box), kPlaceOnMonitor));
}

bool CToolTip::OnWindowMessage(const WindowMessage& message) {
    if (message.code == GM_CREATE) Paint();
    if (message.code == GM_TIMER && message.value == kWatchTimerId && current_.closeOnMove) CloseIfDismissed();
    return false;
}

void CToolTip::Open(const Rect& box) {
    CPhysicalWindowParams params;
    params.rect = box;
    params.noActivatePopup = true;
    params.movable = false;
    params.trackMouse = false;
    params.placementFlags = kPlaceOnMonitor;
    params.placementRect = current_.bounds.value_or(Rect{});
    params.autoCloseDelayMs = current_.displayTimeMs;
    window_.SetMessageCallback(this);
    window_.Create(params);
    cursorAtOpening_ = GetCursorPos();
    window_.SetTimer(kWatchTimerId, kWatchMs);
}

void CToolTip::Renew(const Rect& box) {
    window_.SetRect(box);
    Paint();
    window_.Present();
}

void CToolTip::Paint() {
    const CSkinToolTipColours colours = current_.skin ? current_.skin->GetColours().toolTip : CSkinToolTipColours{};
    CBitmapDC& picture = *window_.GetBitmap();
    const Rect framed = picture.GetRect().Shrunk({0, 0, kShadowPixels, kShadowPixels});
    picture.Clear(kSeeThrough);
    picture.FillRect(framed.Moved({kShadowPixels, kShadowPixels}), colours.shadow);
    picture.FillRect(framed, colours.border);
    picture.FillRect(framed.Shrunk(Insets::All(1)), colours.face);
    window_.SetWindowShape(picture, kSeeThrough);

    CTextDrawParams text = text_;
    text.box = {kPadding.left, kPadding.top, text_.box.width, text_.box.height + 1};
    text.textColour = SwapRedBlue(colours.text);
    CDrawText::DrawText(picture, text);
}

void CToolTip::CloseIfDismissed() {
    const Point way = GetCursorPos() - cursorAtOpening_;
    const bool hasMoved = std::max(std::abs(way.x), std::abs(way.y)) > CDPI::Scaled(kDismissDesignPixels);
    const unsigned buttons = GetMouseButtons();
    releasedButtons_ |= ~buttons;
    if (hasMoved || (buttons & releasedButtons_)) window_.PostDestroy();
}

}  // namespace nfgui
