#include "desktop/sdl/SdlWindow.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

#include <SDL_syswm.h>
#include <X11/Xatom.h>
#include <X11/Xcursor/Xcursor.h>
#include <X11/Xutil.h>
#include <X11/cursorfont.h>

#include "desktop/sdl/DisplayLoss.h"
#include "platform/text/TextCodec.h"

namespace platform {
namespace {

// For this long after a request, what the window manager reports may still be its answer to an earlier one.
constexpr uint32_t kSettleMs = 250;
constexpr long kFromApplication = 1, kFromUser = 2;  // who is behind a request to the window manager
constexpr const char* kAboveState = "_NET_WM_STATE_ABOVE";
constexpr const char* kNoTaskbarState = "_NET_WM_STATE_SKIP_TASKBAR";
constexpr const char* kFullScreenState = "_NET_WM_STATE_FULLSCREEN";

Window XWindowOf(SDL_Window* window) {
    SDL_SysWMinfo info;
    SDL_VERSION(&info.version);
    return SDL_GetWindowWMInfo(window, &info) ? info.info.x11.window : 0;
}

::Cursor MakePictureCursor(Display* display, const Image& picture, Point hotSpot) {
    XcursorImage* const image = XcursorImageCreate(picture.size.width, picture.size.height);
    if (!image) return 0;
    image->xhot = static_cast<XcursorDim>(hotSpot.x);
    image->yhot = static_cast<XcursorDim>(hotSpot.y);
    const int pitch = picture.size.width * 4;
    SDL_PremultiplyAlpha(picture.size.width, picture.size.height, SDL_PIXELFORMAT_ARGB8888, picture.pixels.data(),
                         pitch, SDL_PIXELFORMAT_ARGB8888, image->pixels, pitch);
    const ::Cursor cursor = XcursorImageLoadCursor(display, image);
    XcursorImageDestroy(image);
    return cursor;
}

::Cursor MakeCursor(Display* display, const Cursor& cursor) {
    if (cursor.picture) return MakePictureCursor(display, *cursor.picture, cursor.hotSpot);
    static const Image kNothing = {{1, 1}, {0}};
    if (cursor.shape == CursorShape::Hidden) return MakePictureCursor(display, kNothing, {});
    // In the order of CursorShape.
    constexpr std::array<unsigned, 7> kGlyphs = {XC_left_ptr,          XC_left_ptr,          XC_xterm,
                                                 XC_sb_h_double_arrow, XC_sb_v_double_arrow, XC_bottom_right_corner,
                                                 XC_bottom_left_corner};
    return XCreateFontCursor(display, kGlyphs[static_cast<size_t>(cursor.shape)]);
}

// One whose surface was being made when the display went is only half there.
void DestroySdlWindow(SDL_Window* window) {
    if (!IsDisplayLost()) SDL_DestroyWindow(window);
}

std::vector<Rect> FindMostlyTransparentRuns(const Image& picture) {
    std::vector<Rect> runs;
    for (int y = 0; y < picture.size.height; ++y) {
        for (int x = 0; x < picture.size.width; ++x) {
            if (picture.pixels[y * picture.size.width + x] >= 0x80000000) continue;
            if (runs.empty() || runs.back().y != y || runs.back().Right() != x) runs.push_back({x, y, 0, 1});
            ++runs.back().width;
        }
    }
    return runs;
}

}  // namespace

SdlWindowPointer CSdlWindow::MakeSdlWindow(const CXDisplay& x, const WindowSetup& setup) {
    const std::optional<VisualID> visual = setup.hasAlpha ? x.FindAlphaVisual() : std::nullopt;
    SDL_SetHint(SDL_HINT_VIDEO_X11_WINDOW_VISUALID, visual ? std::to_string(*visual).c_str() : "");
    uint32_t flags = SDL_WINDOW_HIDDEN | SDL_WINDOW_RESIZABLE;
    if (!setup.hasStandardFrame) flags |= SDL_WINDOW_BORDERLESS;
    if (setup.isPopup) flags |= SDL_WINDOW_POPUP_MENU;
    const Rect& rect = setup.rect;
    const std::string title = Utf8FromText(setup.title);
    SDL_Window* window = nullptr;
    const bool isMade =
        CallSdl([&] { window = SDL_CreateWindow(title.c_str(), rect.x, rect.y, rect.width, rect.height, flags); });
    return {isMade ? window : nullptr, DestroySdlWindow};
}

CSdlWindow::CSdlWindow(CDesktop& desktop, const CXDisplay& x, const WindowSetup& setup, SdlWindowPointer window,
                       const CSdlWindow* owner)
    : CDesktopWindow(desktop, setup),
      x_(x),
      window_(std::move(window)),
      xWindow_(XWindowOf(window_.get())),
      xOwner_(owner ? owner->xWindow_ : 0),
      hasTaskbarButton_(setup.hasTaskbarButton),
      showsAlphaByShape_(setup.hasAlpha && !x.FindAlphaVisual()) {
    x_.AddEventMask(xWindow_, VisibilityChangeMask);
    if (xOwner_) XSetTransientForHint(x_.Get(), xWindow_, xOwner_);
    // Without a window manager nobody else gives the window an arrow.
    const ::Cursor arrow = MakeCursor(x_.Get(), cursor_);
    XDefineCursor(x_.Get(), xWindow_, arrow);
    XFreeCursor(x_.Get(), arrow);
}

CSdlWindow::~CSdlWindow() {
    if (IsActive() && xOwner_ && !x_.HasWindowManager()) {
        XSetInputFocus(x_.Get(), xOwner_, RevertToPointerRoot, CurrentTime);
    }
    // SDL waits until the window is off the screen, for ever when another program has destroyed it.
    XEvent unmapped = {};
    unmapped.xunmap = {.type = UnmapNotify, .display = x_.Get(), .event = xWindow_, .window = xWindow_};
    XPutBackEvent(x_.Get(), &unmapped);
}

bool CSdlWindow::CheckMinimised() {
    const bool isIconic = IsIconic();
    // Only a change of the window manager's own state counts: it may not have heard our latest request yet.
    if (std::exchange(wasIconic_, isIconic) == isIconic || !IsShown() || isIconic == IsMinimised()) return false;
    AdoptMinimised(isIconic);
    MarkAllChanged();
    return true;
}

bool CSdlWindow::IsIconic() const {
    const std::vector<long> state = x_.ReadProperty(xWindow_, "WM_STATE");
    return !state.empty() && state[0] == IconicState;
}

std::optional<DesktopEvent::Kind> CSdlWindow::CheckPlace() {
    if (GetMsToPlaceCheck() != 0u) return {};
    mustCheckPlace_ = false;
    if (!IsShown()) return {};
    if (IsMinimised()) {
        if (IsIconic() || !x_.IsOnScreen(xWindow_)) return {};
        AdoptMinimised(false);
        MarkAllChanged();
        return DesktopEvent::Kind::Restored;
    }
    const std::optional<Rect> rect = x_.ReadRect(xWindow_);
    if (!rect || *rect == GetRect()) return {};
    AdoptRect(*rect);
    return DesktopEvent::Kind::Placed;
}

std::optional<uint32_t> CSdlWindow::GetMsToPlaceCheck() const {
    if (!mustCheckPlace_) return {};
    return kSettleMs - std::min(kSettleMs, TickCount() - lastRequestTick_);
}

// A window manager may refuse what it was asked, and need not say so.
void CSdlWindow::CheckPlaceLater() {
    lastRequestTick_ = TickCount();
    mustCheckPlace_ = true;
}

void CSdlWindow::Activate() {
    if (!IsShown() || setup_.isPopup) return;
    if (x_.HasWindowManager()) {
        x_.AskWindowManager(xWindow_, "_NET_ACTIVE_WINDOW", std::array<long, 2>{kFromUser, CurrentTime});
    } else {
        XSetInputFocus(x_.Get(), xWindow_, RevertToPointerRoot, CurrentTime);
    }
}

void CSdlWindow::SetTopmost(bool on) {
    isTopmost_ = on;
    AskForState(kAboveState, on);
}

void CSdlWindow::SetTaskbarButton(bool on) {
    hasTaskbarButton_ = on;
    AskForState(kNoTaskbarState, !on);
}

void CSdlWindow::AskForState(const char* state, bool on) const {
    if (!IsShown() || setup_.isPopup) return;
    const std::array<long, 4> request = {on, static_cast<long>(x_.GetAtom(state)), 0, kFromApplication};
    x_.AskWindowManager(xWindow_, "_NET_WM_STATE", request);
}

void CSdlWindow::ReserveStrip(ScreenEdge edge, const Rect& strip) {
    const char* const property = "_NET_WM_STRUT_PARTIAL";
    const std::optional<Rect> screen = x_.ReadRect(x_.GetRoot());
    if (edge == ScreenEdge::None || !screen) return x_.DeleteProperty(xWindow_, property);
    // Four depths from the edges of the whole screen (left, right, top, bottom), then first and last pixel of each.
    const std::array<long, 4> depths = {strip.Right(), screen->width - strip.x, strip.Bottom(),
                                        screen->height - strip.y};
    const size_t side = edge == ScreenEdge::Left ? 0 : edge == ScreenEdge::Right ? 1 : edge == ScreenEdge::Top ? 2 : 3;
    std::array<long, 12> strut = {};
    strut[side] = depths[side];
    strut[4 + 2 * side] = side < 2 ? strip.y : strip.x;
    strut[5 + 2 * side] = (side < 2 ? strip.Bottom() : strip.Right()) - 1;
    x_.WriteProperty(xWindow_, property, XA_CARDINAL, strut);
}

void CSdlWindow::SetTitle(const std::string& title) {
    SDL_SetWindowTitle(window_.get(), Utf8FromText(title).c_str());
}

void CSdlWindow::SetIcons(std::span<const Image> sizes) {
    std::vector<long> values;
    for (const Image& icon : sizes) {
        values.insert(values.end(), {icon.size.width, icon.size.height});
        values.insert(values.end(), icon.pixels.begin(), icon.pixels.end());
    }
    x_.WriteProperty(xWindow_, "_NET_WM_ICON", XA_CARDINAL, values);
}

void CSdlWindow::SetCursor(const Cursor& cursor) {
    if (cursor == cursor_) return;
    cursor_ = cursor;
    static_cast<void>(CallSdl([&] {
        const ::Cursor made = MakeCursor(x_.Get(), cursor);
        XDefineCursor(x_.Get(), xWindow_, made);
        XFreeCursor(x_.Get(), made);
    }));
}

void CSdlWindow::ApplyRect() {
    // GNOME's window managers put a frameless window that fills a monitor into this state, and then keep its size.
    if (x_.HasState(xWindow_, kFullScreenState)) AskForState(kFullScreenState, false);
    const Rect rect = GetRect();
    XMoveResizeWindow(x_.Get(), xWindow_, rect.x, rect.y, std::max(rect.width, 1), std::max(rect.height, 1));
    CheckPlaceLater();
}

void CSdlWindow::ApplyMinimised() {
    XIconifyWindow(x_.Get(), xWindow_, DefaultScreen(x_.Get()));
    CheckPlaceLater();
}

void CSdlWindow::WriteOpeningHints(bool activate) const {
    // The position is meant to the pixel, and is that of the window's inside whatever frame it gets.
    XSizeHints hints = {};
    hints.flags = USPosition | USSize | PWinGravity;
    hints.x = GetRect().x;
    hints.y = GetRect().y;
    hints.win_gravity = StaticGravity;
    XSetWMNormalHints(x_.Get(), xWindow_, &hints);

    std::vector<long> states;
    if (isTopmost_) states.push_back(static_cast<long>(x_.GetAtom(kAboveState)));
    if (!hasTaskbarButton_) states.push_back(static_cast<long>(x_.GetAtom(kNoTaskbarState)));
    x_.WriteProperty(xWindow_, "_NET_WM_STATE", XA_ATOM, states);

    // A last use at time 0 tells the window manager to leave the keyboard where it is.
    x_.DeleteProperty(xWindow_, "_NET_WM_USER_TIME");
    if (!activate) x_.WriteProperty(xWindow_, "_NET_WM_USER_TIME", XA_CARDINAL, std::array<long, 1>{0});
}

void CSdlWindow::ApplyShown(bool activate) {
    if (!IsShown()) {
        XWithdrawWindow(x_.Get(), xWindow_, DefaultScreen(x_.Get()));
        return;
    }
    if (!IsMinimised()) WriteOpeningHints(activate);
    XMapRaised(x_.Get(), xWindow_);
    ApplyRect();
    if (activate) Activate();
}

void CSdlWindow::ApplyCapture(bool take) {
    if (take) {
        constexpr unsigned kEvents = ButtonPressMask | ButtonReleaseMask | PointerMotionMask;
        XGrabPointer(x_.Get(), xWindow_, False, kEvents, GrabModeAsync, GrabModeAsync, 0, 0, CurrentTime);
    } else {
        XUngrabPointer(x_.Get(), CurrentTime);
    }
}

void CSdlWindow::ApplyPixels(const Image& picture, std::span<const Rect> changed) {
    SDL_Surface* surface = nullptr;
    if (!CallSdl([&] { surface = SDL_GetWindowSurface(window_.get()); }) || !surface) return;
    // SDL's surface takes a new size only when the window manager has agreed, and is empty then.
    const Size surfaceSize = {surface->w, surface->h};
    const Rect whole = Rect::Of(picture.size).Intersection(Rect::Of(surfaceSize));
    if (std::exchange(surfaceSize_, surfaceSize) != surfaceSize) changed = {&whole, 1};
    if (showsAlphaByShape_) SetHoles(FindMostlyTransparentRuns(picture));

    const uint32_t format = setup_.hasAlpha ? SDL_PIXELFORMAT_ARGB8888 : SDL_PIXELFORMAT_XRGB8888;
    std::vector<SDL_Rect> areas;
    for (const Rect& each : changed) {
        const Rect area = each.Intersection(whole);
        if (area.IsEmpty()) continue;
        void* const target =
            static_cast<char*>(surface->pixels) + area.y * surface->pitch + area.x * surface->format->BytesPerPixel;
        SDL_ConvertPixels(area.width, area.height, format, &picture.pixels[area.y * picture.size.width + area.x],
                          picture.size.width * 4, surface->format->format, target, surface->pitch);
        areas.push_back({area.x, area.y, area.width, area.height});
    }
    static_cast<void>(
        CallSdl([&] { SDL_UpdateWindowSurfaceRects(window_.get(), areas.data(), static_cast<int>(areas.size())); }));
}

}  // namespace platform
