#pragma once

#include <cstdint>

// What the appliance's watchdog Sentrybox and the program that it supervises send to each other's windows.
namespace WatchdogMessage {

inline constexpr char kShellTitle[] = "Sentrybox";
inline constexpr char kClientTitle[] = "[ Brenn Watchdog Comm Client ]";

enum : uint32_t {
    kHello = 6427,      // to the client: kFirst and the watchdog's window
    kHeartbeat = 6428,  // to the client, which answers wParam XOR lParam
    kEnd = 6429,        // kFirst: do not start the program again; kSecond: stop supervising it; kThird: go on with it
    kRunAfter = 6430,   // when the program has ended. kFirst: the updater; kSecond: the remote updater; or kRecovery
    kIsThere = 6431,    // kFirst; the watchdog answers kPresent
};

// Values of wParam. Towards the watchdog lParam is their negative, and for kRecovery the entry's number.
inline constexpr int32_t kFirst = 73, kSecond = 74, kThird = 75, kRecovery = 7575;
inline constexpr int32_t kPresent = 3641;

}  // namespace WatchdogMessage
