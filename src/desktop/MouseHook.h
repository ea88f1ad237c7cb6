#pragma once

#include <functional>

namespace platform {

enum class HookedButton { Left, Middle, Right, Extra1, Extra2 };

// What any mouse of the computer does, whichever window lies under the pointer and whichever program has the focus.
struct HookedMouseEvent {
    enum class Kind { Down, Up, Wheel };

    Kind kind;
    HookedButton button = HookedButton::Left;
    int wheelDelta = 0;  // in 1/120 notch, positive away from the user
};

using MouseHook = std::function<void(const HookedMouseEvent&)>;

}  // namespace platform
