#pragma once

#include <cstdint>

// The next state of a noise generator that is quick enough for each sample: for dither and for noise that only keeps
// filters from silence. Its upper bits are the random ones. Never for secrets (platform/system/Secrets.h).
constexpr uint32_t NextRandom(uint32_t state) {
    return state * 1664525 + 1013904223;
}
