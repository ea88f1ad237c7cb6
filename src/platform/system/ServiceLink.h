#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "platform/threads/Event.h"

// What a program and the system that runs it as a service tell each other.
namespace platform {

// From now on a request to end (from the system, Ctrl+C, a terminal that closes) sets both and does nothing else. They
// must live until the process ends.
void WatchStopRequests(std::atomic<bool>& requested, CEvent& wake);

bool IsStartedByServiceManager();

// "READY=1", "STOPPING=1", "STATUS=..."; nothing when nobody listens.
void NotifyServiceManager(std::string_view state);

// Asks this process to end as soon as the one that started it has ended, also when that is the case already.
void EndWithParent(uint32_t parentId);

// Its threads run before those of all ordinary programs, also the ones started later. False when refused.
[[nodiscard]] bool MakeRealtimeProcess();

// True when standard error is a terminal that shows colours.
bool HasColourTerminal();

}  // namespace platform
