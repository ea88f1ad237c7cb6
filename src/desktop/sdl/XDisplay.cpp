#include "desktop/sdl/XDisplay.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <memory>
#include <string>

#include <X11/Xutil.h>
#include <X11/extensions/Xrandr.h>
#include <X11/extensions/shape.h>

namespace platform {
namespace {

// Xlib's own handler ends the process, for instance when another program's window closes while we ask about it.
int IgnoreError(Display* display, XErrorEvent* error) {
    if (error->error_code != BadRequest) return 0;
    // The X server's answer when SDL offers it shared memory through ssh. SDL's own handler, which has passed it on to
    // this one, takes only BadAccess for a refusal, and the window would stay black.
    error->error_code = BadAccess;
    const XErrorHandler current = XSetErrorHandler(IgnoreError);
    XSetErrorHandler(current);
    return current(display, error);
}

}  // namespace

CXDisplay::CXDisplay(Display* display) : display_(display) {
    XSetErrorHandler(IgnoreError);
}

// One that has crashed leaves its mark on the root window, but not the window that the mark names.
bool CXDisplay::HasWindowManager() const {
    const char* const mark = "_NET_SUPPORTING_WM_CHECK";
    const std::vector<long> window = ReadProperty(GetRoot(), mark);
    return !window.empty() && !ReadProperty(static_cast<Window>(window[0]), mark).empty();
}

std::optional<VisualID> CXDisplay::FindAlphaVisual() const {
    const int screen = DefaultScreen(display_);
    const std::string compositor = "_NET_WM_CM_S" + std::to_string(screen);
    XVisualInfo info;
    if (!XGetSelectionOwner(display_, GetAtom(compositor.c_str()))) return {};
    if (!XMatchVisualInfo(display_, screen, 32, TrueColor, &info)) return {};
    return info.visualid;
}

std::optional<int> CXDisplay::ReadDpi() const {
    const char* const text = XGetDefault(display_, "Xft", "dpi");
    const int dpi = text ? std::atoi(text) : 0;
    return dpi > 0 ? std::optional(dpi) : std::nullopt;
}

std::optional<Rect> CXDisplay::ReadRect(Window window) const {
    Window other;
    Rect rect;
    unsigned width, height, border, depth;
    if (!XGetGeometry(display_, window, &other, &rect.x, &rect.y, &width, &height, &border, &depth) ||
        !XTranslateCoordinates(display_, window, GetRoot(), 0, 0, &rect.x, &rect.y, &other)) {
        return {};
    }
    return Rect::At(rect.Origin(), {static_cast<int>(width), static_cast<int>(height)});
}

std::vector<long> CXDisplay::ReadProperty(Window window, const char* name) const {
    constexpr long kMaxValues = 64;
    Atom type;
    int format = 0;
    unsigned long count = 0, rest;
    unsigned char* bytes = nullptr;
    XGetWindowProperty(display_, window, GetAtom(name), 0, kMaxValues, False, AnyPropertyType, &type, &format, &count,
                       &rest, &bytes);
    if (!bytes) return {};
    const long* const first = reinterpret_cast<const long*>(bytes);
    std::vector<long> values(first, first + (format == 32 ? count : 0));
    XFree(bytes);
    return values;
}

bool CXDisplay::HasState(Window window, const char* state) const {
    return std::ranges::count(ReadProperty(window, "_NET_WM_STATE"), static_cast<long>(GetAtom(state))) > 0;
}

bool CXDisplay::IsOnScreen(Window window) const {
    XWindowAttributes attributes;
    return XGetWindowAttributes(display_, window, &attributes) && attributes.map_state == IsViewable;
}

bool CXDisplay::IsKeyHeld(KeySym key) const {
    char held[32] = {};
    XQueryKeymap(display_, held);
    const KeyCode code = XKeysymToKeycode(display_, key);
    return (held[code / 8] >> (code % 8) & 1) != 0;
}

// The depth of an X screen is fixed; one of 24 has pixels of 32 bits.
bool CXDisplay::SetScreenMode(Size size, int bitsPerPixel, int refreshHz) const {
    const int depth = DefaultDepth(display_, DefaultScreen(display_));
    if (bitsPerPixel != 0 && bitsPerPixel != depth && !(bitsPerPixel == 32 && depth == 24)) return false;
    const std::unique_ptr<XRRScreenConfiguration, decltype(&XRRFreeScreenConfigInfo)> screen(
        XRRGetScreenInfo(display_, GetRoot()), XRRFreeScreenConfigInfo);
    if (!screen) return false;
    Rotation rotation = RR_Rotate_0;
    XRRConfigCurrentConfiguration(screen.get(), &rotation);
    int sizeCount = 0;
    const XRRScreenSize* const sizes = XRRConfigSizes(screen.get(), &sizeCount);
    for (int i = 0; i < sizeCount; ++i) {
        if (Size{sizes[i].width, sizes[i].height} != size) continue;
        // The server refuses a rate that the size does not have, and chooses one for 0.
        return XRRSetScreenConfigAndRate(display_, screen.get(), GetRoot(), i, rotation, static_cast<short>(refreshHz),
                                         CurrentTime) == RRSetConfigSuccess;
    }
    return false;
}

void CXDisplay::WriteProperty(Window window, const char* name, Atom type, std::span<const long> values) const {
    XChangeProperty(display_, window, GetAtom(name), type, 32, PropModeReplace,
                    reinterpret_cast<const unsigned char*>(values.data()), static_cast<int>(values.size()));
}

void CXDisplay::AskWindowManager(Window window, const char* request, std::span<const long> values) const {
    XEvent event = {};
    event.xclient.type = ClientMessage;
    event.xclient.window = window;
    event.xclient.message_type = GetAtom(request);
    event.xclient.format = 32;
    std::ranges::copy(values, event.xclient.data.l);
    XSendEvent(display_, GetRoot(), False, SubstructureNotifyMask | SubstructureRedirectMask, &event);
}

void CXDisplay::AddEventMask(Window window, long mask) const {
    XWindowAttributes attributes;
    if (XGetWindowAttributes(display_, window, &attributes)) {
        XSelectInput(display_, window, attributes.your_event_mask | mask);
    }
}

void CXDisplay::CutHoles(Window window, std::span<const Rect> holes) const {
    if (holes.empty()) return XShapeCombineMask(display_, window, ShapeBounding, 0, 0, 0, ShapeSet);
    const auto combine = [](auto operation, Region region, const Rect& rect) {
        XRectangle area = {static_cast<short>(rect.x), static_cast<short>(rect.y),
                           static_cast<unsigned short>(rect.width), static_cast<unsigned short>(rect.height)};
        const Region part = XCreateRegion();
        XUnionRectWithRegion(&area, part, part);
        operation(region, part, region);
        XDestroyRegion(part);
    };
    // Larger than any window, so that a window that grows is not cut off before its new holes are known.
    const Region shape = XCreateRegion();
    combine(XUnionRegion, shape, {0, 0, SHRT_MAX, SHRT_MAX});
    for (const Rect& hole : holes) combine(XSubtractRegion, shape, hole);
    XShapeCombineRegion(display_, window, ShapeBounding, 0, 0, shape, ShapeSet);
    XDestroyRegion(shape);
}

}  // namespace platform
