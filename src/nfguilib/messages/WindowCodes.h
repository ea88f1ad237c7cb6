#pragma once

#include <cstdint>

#include "desktop/DesktopEvent.h"
#include "nfguilib/graphics/Drawing.h"

// What windows are told, with the value and the type of the data that travel with each code.
namespace nfgui {

enum WindowCode : int {
    GM_PRECREATE = 0,  // from the manager, just before GM_CREATE
    GM_CREATE = 1,
    GM_DESTROY = 2,

    // The value is a packed position in the receiving window.
    GM_MOUSEMOVE = 3,    // data: PointerType, or none
    GM_LBUTTONDOWN = 4,  // data: PointerType
    GM_LBUTTONUP = 5,
    GM_RBUTTONDOWN = 6,
    GM_RBUTTONUP = 7,
    GM_LBUTTONDBLCLK = 8,  // in place of the second press; data: PointerType
    GM_RBUTTONDBLCLK = 9,

    GM_FOCUS = 10,     // value: 1 gained; lost is 0 for a physical and kFocusLost for a virtual window
    GM_ACTIVATE = 11,  // value: 1 or 0
    GM_SETTEXT = 12,   // data: CStringAbbr
    GM_MOVE = 13,
    GM_SIZE = 14,        // data: Rect, on the screen
    GM_SIZING = 15,      // value: SizingBorder; data: Rect, which the handler may change
    GM_DOCKSIZING = 16,  // data: DockSizeRecord, which the handler may change
    GM_ENTERSIZEMOVE = 17,
    GM_EXITSIZEMOVE = 18,
    GM_SETRECT = 19,       // data: Rect, in the parent
    GM_RESIZEBUFFER = 20,  // a child takes its background anew from what lies under it
    GM_REDRAW = 22,        // value: not 0 to present as well
    GM_SETBITMAPID = 23,   // value: SkinPicture
    GM_MOUSEWHEEL = 24,    // value: lines, positive away from the user; data: WheelRecord
    GM_TIMER = 25,         // value: the timer's id
    GM_CLOSE = 26,         // a request; the owner decides
    GM_SHOW = 27,          // value: 1 or 0
    GM_DISABLE = 28,       // value: 1 or 0
    GM_PAINTSOURCE = 29,   // data: PaintSource, to be filled
    GM_SETELEMENT = 30,    // value: Element
    GM_MOUSEENTER = 31,    // data, from a physical window: HoverTarget, or none for the window itself
    GM_MOUSEHOVER = 32,    // the same
    GM_MOUSELEAVE = 33,    // the same
    GM_MOUSEPOS = 34,      // value: packed position; data: HoverTarget, which the handler may change
    GM_ENDSESSION = 35,
    GM_DEVICECHANGE = 36,
    GM_KEYUP = 37,        // value: Key; data: KeyRecord
    GM_KEYDOWN = 38,      // the same
    GM_CHAR = 39,         // value: Unicode
    GM_POSTED = 41,       // value: the poster's first; data: intptr_t, the second
    GM_SETTEXTSIZE = 43,  // value: pixels
    GM_SETTYPEFACE = 44,  // data: CTypeFace
    GM_ERASEBKGND = 45,   // before the whole window is painted
    GM_SETGRAYED = 46,    // value: 1 or 0
    GM_CAPTURELOST = 47,
    GM_RESIZEDRAG = 48,    // value: the wanted width and height, packed like a position
    GM_FOCUSCHANGED = 49,  // to the manager's owner; value: 1 or 0; data: CVirtualWindow
    GM_HELPQUERY = 50,     // value: packed position in the parent; data: COnlineHelpContent
    GM_PAINTED = 1010,     // to the manager's owner; the sender has presented new pixels
};

// Who sent a code. An owner gets some from the manager and the others as the physical window sent them.
enum RelayLevel : int { kFromPhysicalWindow = 0, kFromManager = 1, kFromParent = 2, kFromOutside = 3 };

constexpr int kFocusLost = 2;

using nfdraw::SizingBorder;
using platform::Key;
using platform::KeyRecord;
using platform::PointerType;
using enum platform::Key;
using enum platform::ModifierBit;
using enum platform::MouseButtonBit;

struct WheelRecord {
    Point position;  // in the receiving window
    int notches = 0;
};

struct DockSizeRecord {
    enum class Axis { Width = 1, Height = 2 };
    Size size;
    Axis axis;  // the one that counts
};

struct PaintSource {
    const CBitmapDC* bitmap = nullptr;
};

// Whatever a window's owner wants to tell apart under the pointer.
struct HoverTarget {
    const void* object = nullptr;
};

// Two signed halves of 16 bits, x in the lower.
constexpr intptr_t PackPoint(Point point) {
    return static_cast<int32_t>(static_cast<uint32_t>(point.y) << 16 | (static_cast<uint32_t>(point.x) & 0xFFFF));
}
constexpr Point UnpackPoint(intptr_t value) {
    return {static_cast<int16_t>(value), static_cast<int16_t>(value >> 16)};
}

}  // namespace nfgui
