#pragma once

#include "platform/crash/CrashHandler.h"
#include "platform/crash/CrashTools.h"

namespace platform {

// Writes the registers and stacks of all threads, and what a debugger needs to find the program and its libraries, but
// no other data: such files leave the station. All other threads stand still meanwhile. Without a crash the calling
// thread is shown where it is. May be called in a crash handler.
[[nodiscard]] bool WriteCoreFile(CSafeFile& file, const CrashInfo* crash);

}  // namespace platform
