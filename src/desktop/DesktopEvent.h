#pragma once

#include "desktop/Keys.h"
#include "platform/graphics/Geometry.h"

namespace platform {

enum class PointerType { Unknown = 0, Touch = 2, Pen = 3, Mouse = 4 };
enum MouseButtonBit : unsigned { kLeftButton = 1, kRightButton = 2 };

inline constexpr int kMousePointerId = 1;  // fingers have higher ones
inline constexpr int kWheelNotch = 120;

// What the desktop tells a window. What the program itself did to the window is not reported back.
struct DesktopEvent {
    enum class Kind {
        PointerDown,  // a finger counts as the left button
        PointerMove,
        PointerUp,
        Wheel,
        PointerLeft,
        KeyDown,  // again and again while the key is held
        KeyUp,
        Character,
        Activated,  // the window has the keyboard now
        Deactivated,
        Placed,  // by the window manager
        Minimised,
        Restored,
        CloseRequested,
        Destroyed,        // by another program
        MonitorsChanged,  // or a work area
        SessionEnding,    // the loop quits after this
    };

    Kind kind;
    Point position;  // of the pointer, on the screen
    int pointerId = kMousePointerId;
    PointerType device = PointerType::Mouse;
    MouseButtonBit button = kLeftButton;
    int wheelDelta = 0;  // in 1/120 notch, positive away from the user
    KeyRecord key;
    unsigned modifiers = 0;  // ModifierBit, of key events
    int character = 0;       // Unicode, control characters included

    bool IsPointerInput() const { return kind <= Kind::Wheel; }
    bool IsButton() const { return kind == Kind::PointerDown || kind == Kind::PointerUp; }
};

}  // namespace platform
