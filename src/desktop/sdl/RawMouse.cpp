#include "desktop/sdl/RawMouse.h"

#include <array>
#include <optional>
#include <utility>

#include <X11/extensions/XInput2.h>

#include "desktop/DesktopEvent.h"

namespace platform {
namespace {

constexpr std::pair<int, HookedButton> kButtons[] = {{1, HookedButton::Left},
                                                     {2, HookedButton::Middle},
                                                     {3, HookedButton::Right},
                                                     {8, HookedButton::Extra1},
                                                     {9, HookedButton::Extra2}};
constexpr int kWheelAway = 4, kWheelTowards = 5;

std::optional<HookedMouseEvent> Translate(int number, bool isPress) {
    using Kind = HookedMouseEvent::Kind;
    for (const auto& [xButton, button] : kButtons) {
        if (xButton == number) return HookedMouseEvent{isPress ? Kind::Down : Kind::Up, button};
    }
    if (!isPress || (number != kWheelAway && number != kWheelTowards)) return std::nullopt;
    return HookedMouseEvent{.kind = Kind::Wheel, .wheelDelta = number == kWheelAway ? kWheelNotch : -kWheelNotch};
}

}  // namespace

std::unique_ptr<CRawMouse> CRawMouse::Open() {
    Display* const display = XOpenDisplay(nullptr);
    if (!display) return nullptr;
    // The desktop's own connection tells of the X server's end.
    const auto ignore = [](Display*, void*) {};
    XSetIOErrorExitHandler(display, ignore, nullptr);
    std::unique_ptr<CRawMouse> mouse(new CRawMouse(display));

    int major = 2, minor = 2;  // before 2.1, a grab kept raw events from all others
    if (XIQueryVersion(display, &major, &minor) != Success) return nullptr;
    std::array<unsigned char, XIMaskLen(XI_LASTEVENT)> bits{};
    XISetMask(bits.data(), XI_RawButtonPress);
    XISetMask(bits.data(), XI_RawButtonRelease);
    XIEventMask mask = {XIAllMasterDevices, static_cast<int>(bits.size()), bits.data()};
    XISelectEvents(display, DefaultRootWindow(display), &mask, 1);
    XSync(display, False);
    return mouse;
}

CRawMouse::~CRawMouse() {
    XCloseDisplay(display_);
}

int CRawMouse::GetDescriptor() const {
    return ConnectionNumber(display_);
}

void CRawMouse::Read(const MouseHook& take) {
    while (XPending(display_) > 0) {
        XEvent event;
        XNextEvent(display_, &event);
        if (!XGetEventData(display_, &event.xcookie)) continue;
        const auto& raw = *static_cast<const XIRawEvent*>(event.xcookie.data);
        const std::optional<HookedMouseEvent> hooked = Translate(raw.detail, raw.evtype == XI_RawButtonPress);
        XFreeEventData(display_, &event.xcookie);
        if (hooked) take(*hooked);
    }
}

}  // namespace platform
