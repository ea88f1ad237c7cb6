#pragma once

#include <functional>

namespace platform {

// When the user logs out, the X server often goes first. SDL goes on with answers that it never got, and crashes. So
// what asks the X server through SDL runs in here: it is left at once when the connection ends, and not begun later.
// False then. For the GUI thread; the calls may hold nothing that a destructor has to free.
[[nodiscard]] bool CallSdl(const std::function<void()>& calls);

bool IsDisplayLost();
bool MarkDisplayLost();  // any thread; false when it was known
void LeaveSdl();         // from Xlib's handler: returns only outside CallSdl

}  // namespace platform
