#pragma once

#include <cstdint>
#include <functional>
#include <string>

// With monitoring on, every wait for a CSimpleMutex that lasts longer than two seconds is printed every 250 ms and kept
// in a ring of the last ten texts. Waits are never broken off.
void SetDeadlockMonitoring(bool enable);
bool IsDeadlockMonitoring();

enum class WaitResult { Acquired, TimedOut, Failed };

// Calls the wait with its longest time in ms until it acquires (or fails), and reports when that takes long.
void WaitWithStallReports(const std::function<WaitResult(uint32_t)>& wait, const char* text);

// The last stall texts. The counter's value n stands in slot n mod 10.
namespace StallRing {
inline constexpr int kSlots = 10;
std::string GetText(int slot);
uint32_t GetCounter();  // idle
}  // namespace StallRing
