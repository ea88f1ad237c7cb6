#include "stereogen/base/StGenAffinity.h"

#include "platform/threads/Thread.h"

void RunInRealtime(StGenThreadOrder order) {
    constexpr int kRealtimeLevel = 15;
    platform::SetThreadPriority(platform::CurrentThreadId(), kRealtimeLevel, static_cast<int>(order));
}

void KeepAffinity(uint64_t& applied, uint64_t mask) {
    if (mask == applied) return;
    platform::SetThreadAffinity(platform::CurrentThreadId(), mask ? mask : ~uint64_t{0});
    applied = mask;
}
