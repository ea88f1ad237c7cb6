#pragma once

#include <cstdint>

#include "platform/threads/Clock.h"

// Idle.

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

inline uint32_t GetMillisecondTicks() {
    return platform::TickCount();
}
