#pragma once

#include <optional>
#include <span>
#include <vector>

#include <X11/Xlib.h>

#include "platform/graphics/Geometry.h"

// Xlib's macros would replace our own names.
#undef CursorShape
#undef None

namespace platform {

// What SDL has no call for, asked of the X server and the window manager through SDL's own connection. Errors about
// windows that have vanished meanwhile are ignored.
class CXDisplay {
public:
    explicit CXDisplay(Display* display);

    Display* Get() const { return display_; }
    Window GetRoot() const { return DefaultRootWindow(display_); }
    Atom GetAtom(const char* name) const { return XInternAtom(display_, name, False); }

    bool HasWindowManager() const;
    std::optional<VisualID> FindAlphaVisual() const;  // none without a compositor
    std::optional<int> ReadDpi() const;
    std::optional<Rect> ReadRect(Window window) const;  // on the screen
    std::vector<long> ReadProperty(Window window, const char* name) const;
    bool HasState(Window window, const char* state) const;
    bool IsOnScreen(Window window) const;  // other windows may cover it
    bool IsKeyHeld(KeySym key) const;
    bool SetScreenMode(Size size, int bitsPerPixel, int refreshHz) const;  // 0: any

    void WriteProperty(Window window, const char* name, Atom type, std::span<const long> values) const;
    void DeleteProperty(Window window, const char* name) const { XDeleteProperty(display_, window, GetAtom(name)); }
    void AskWindowManager(Window window, const char* request, std::span<const long> values) const;
    void AddEventMask(Window window, long mask) const;
    void CutHoles(Window window, std::span<const Rect> holes) const;

private:
    Display* const display_;
};

}  // namespace platform
