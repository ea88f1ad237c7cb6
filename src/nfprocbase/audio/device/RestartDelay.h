#pragma once

#include <cstdint>

// How long a device waits before its next start. The back-off grows by 10 with each restart and falls by 1 a second;
// the random part keeps several devices from starting in step.
constexpr uint32_t RestartDelayMs(int backOff, uint32_t random) {
    if (backOff >= 36) return 1000 + random % 100;
    if (backOff > 20) return 500 + random % 50;
    return backOff > 0 ? 100 + random % 50 : 0;
}
