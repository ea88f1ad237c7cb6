#include "desktop/Screen.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>

#include "desktop/sdl/XDisplay.h"

namespace platform {

// A connection of its own to the X server. Xlib would end the process when that breaks.
class CScreenConnection {
public:
    CScreenConnection() : display_(XOpenDisplay(nullptr)) {
        if (!display_) return;
        XSetIOErrorHandler([](Display*) { return 0; });
        XSetIOErrorExitHandler(
            display_, [](Display*, void* isBroken) { *static_cast<bool*>(isBroken) = true; }, &isBroken_);
    }
    ~CScreenConnection() {
        if (display_) XCloseDisplay(display_);
    }
    CScreenConnection(const CScreenConnection&) = delete;
    CScreenConnection& operator=(const CScreenConnection&) = delete;

    bool IsOpen() const { return display_ && !isBroken_; }
    CXDisplay Get() const { return CXDisplay(display_); }

private:
    Display* const display_;
    bool isBroken_ = false;
};

namespace {

constexpr uint32_t kReconnectMs = 1000;
constexpr uint32_t kOpaque = 0xFF000000;

// Screens of 16 bits have channels of 5 and 6.
uint32_t ToByte(unsigned long pixel, unsigned long mask) {
    return mask == 0 ? 0 : static_cast<uint32_t>((pixel & mask) * 255 / mask);
}

}  // namespace

CScreenCapture::CScreenCapture() = default;
CScreenCapture::~CScreenCapture() = default;

std::optional<Image> CScreenCapture::CaptureCorner(Size size) {
    if (!connection_ || !connection_->IsOpen()) {
        if (lastAttempt_ && TickCount() - *lastAttempt_ < kReconnectMs) return std::nullopt;
        lastAttempt_ = TickCount();
        connection_ = std::make_unique<CScreenConnection>();
        if (!connection_->IsOpen()) return std::nullopt;
    }
    const CXDisplay display = connection_->Get();
    const Rect area = display.ReadRect(display.GetRoot()).value_or(Rect{}).Intersection(Rect::Of(size));
    if (area.IsEmpty()) return std::nullopt;
    XImage* const shot = XGetImage(display.Get(), display.GetRoot(), 0, 0, static_cast<unsigned>(area.width),
                                   static_cast<unsigned>(area.height), AllPlanes, ZPixmap);
    if (!shot) return std::nullopt;

    Image image{size, std::vector<uint32_t>(static_cast<size_t>(size.width) * size.height, kOpaque)};
    const bool isOurFormat = shot->red_mask == 0xFF0000 && shot->green_mask == 0xFF00 && shot->blue_mask == 0xFF;
    for (int y = 0; y < area.height; ++y) {
        for (int x = 0; x < area.width; ++x) {
            const unsigned long pixel = XGetPixel(shot, x, y);
            image.pixels[y * size.width + x] |= isOurFormat ? static_cast<uint32_t>(pixel)
                                                            : ToByte(pixel, shot->red_mask) << 16 |
                                                                  ToByte(pixel, shot->green_mask) << 8 |
                                                                  ToByte(pixel, shot->blue_mask);
        }
    }
    XDestroyImage(shot);
    return image;
}

bool IsControlKeyHeld() {
    const CScreenConnection connection;
    return connection.IsOpen() &&
           (connection.Get().IsKeyHeld(XK_Control_L) || connection.Get().IsKeyHeld(XK_Control_R));
}

void ShowDesktopPointer(bool show) {
    const CScreenConnection connection;
    if (!connection.IsOpen()) return;
    Display* const display = connection.Get().Get();
    const Window root = DefaultRootWindow(display);
    if (show) {
        XUndefineCursor(display, root);
        return;
    }
    const char clear = 0;
    XColor black = {};
    const Pixmap dot = XCreateBitmapFromData(display, root, &clear, 1, 1);
    XDefineCursor(display, root, XCreatePixmapCursor(display, dot, dot, &black, &black, 0, 0));
    const int screen = DefaultScreen(display);
    XWarpPointer(display, 0, root, 0, 0, 0, 0, DisplayWidth(display, screen), DisplayHeight(display, screen));
}

}  // namespace platform
