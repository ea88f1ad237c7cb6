#pragma once

#include <memory>
#include <string>

#include "desktop/Desktop.h"

namespace platform {

// The user's screen: SDL2 on X11, which under Wayland is XWayland, since windows must be able to place themselves. One
// for a process. A request to end the process (SIGTERM, Ctrl+C) arrives as the end of the session, and so does the end
// of the X server.
// Null when there is no display; `error` then holds one line for the user.
std::unique_ptr<CDesktop> OpenDesktop(std::string& error);

}  // namespace platform
