#pragma once

#include "farview/base/Arguments.h"
#include "farview/base/Program.h"

namespace farview {

// Sets the process up, opens the desktop and runs what the arguments ask for: the direct client, a link, the launcher,
// the installer or the uninstaller. Returns the exit code.
int RemoteAppMain(const Arguments& arguments, const WindowFactory& openWindow);

}  // namespace farview
