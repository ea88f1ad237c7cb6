#pragma once

#include <string>

namespace farview {

// Whether three crash dumps were written within the last 30 seconds; the base is that of the crash reports. A front
// panel then starts without its saved settings, which may be what it crashes on.
bool IsCrashLoop(const std::string& reportBase);

}  // namespace farview
