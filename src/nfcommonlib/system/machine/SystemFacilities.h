#pragma once

#include <cstdint>
#include <string>

#include "nfcommonlib/text/StringAbbr.h"
#include "platform/system/SystemControl.h"
#include "platform/threads/Clock.h"

// Facts about the system and this program for logs and pages, and the way to switch the computer off.

// True, with all three texts, when the system tells its version. The code is of an old table and 0 for all systems of
// today.
bool GetWindowsVersionName(std::string& name, int32_t& code, std::string& version);

// Programs ask these before they use what older systems lacked; nothing older is supported.
constexpr bool IsWindowsVersionOrGreater(int major, int minor, int /*servicePack*/) {
    return major < 10 || (major == 10 && minor == 0);
}
constexpr bool IsWindows6OrLater() {
    return IsWindowsVersionOrGreater(6, 0, 0);
}
constexpr bool IsWindows8OrLater() {
    return IsWindowsVersionOrGreater(6, 2, 0);
}
constexpr bool IsWindows7OrGreater() {
    return IsWindowsVersionOrGreater(6, 1, 0);
}
constexpr bool IsWindows7SP1OrGreater() {
    return IsWindowsVersionOrGreater(6, 1, 1);
}
constexpr bool IsWindows10OrGreater() {
    return IsWindowsVersionOrGreater(10, 0, 0);
}
constexpr bool IsWow64() {  // a 32-bit program on a 64-bit system
    return false;
}

int32_t GetFreeMemoryMB();
int64_t GetTotalMemoryMB();

// Restarts the computer or switches it off. Non-zero when the system has accepted it. Does nothing in programs that are
// not installed: see platform/system/SystemControl.h.
int32_t ShutdownWindows(const platform::ShutdownRequest& request);

// When this program was built, in UTC: with seconds, without them, the date alone.
CStringAbbr GetBuildTimeText();

inline uint32_t GetMillisecondTicks() {
    return platform::TickCount();
}

// --- Idle: no program switches these on ---

bool IsProcessAlive(uint32_t processId);
bool IsTestBuild();
std::string GetTestBuildText();  // its label
