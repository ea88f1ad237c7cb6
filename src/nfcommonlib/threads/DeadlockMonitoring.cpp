#include "nfcommonlib/threads/DeadlockMonitoring.h"

#include <array>
#include <atomic>
#include <mutex>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/NeverDestroyed.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/text/Format.h"
#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kWaitStepMs = 250;
constexpr uint32_t kStallLimitMs = 2000;

std::atomic<bool> monitoring{false};

struct Ring {
    std::mutex mutex;
    std::array<std::string, StallRing::kSlots> texts;
    uint32_t counter = 0;
};

Ring& GetRing() {
    static CNeverDestroyed<Ring> ring;
    return ring.Get();
}

void ReportStall(uint32_t elapsedMs, const char* text) {
    char line[256];
    platform::FormatBuffer(line, sizeof line, "STALL (%i ms): %s", static_cast<int>(elapsedMs), text);
    {
        Ring& ring = GetRing();
        const std::lock_guard guard(ring.mutex);
        ring.texts[++ring.counter % StallRing::kSlots] = line;
    }
    DebugPrintf("%s - retval %i\n", line, platform::kWaitTimeout);
}

}  // namespace

void SetDeadlockMonitoring(bool enable) {
    monitoring = enable;
    if (enable) DebugPrintf("Deadlock Monitoring: ENABLED\n");
}

bool IsDeadlockMonitoring() {
    return monitoring.load(std::memory_order_relaxed);
}

void WaitWithStallReports(const std::function<WaitResult(uint32_t)>& wait, const char* text) {
    const uint32_t start = platform::TickCount();
    for (;;) {
        const WaitResult result = wait(kWaitStepMs);
        if (result == WaitResult::Acquired) return;
        if (result == WaitResult::Failed) {
            DebugPrintf("%s - WAIT FAILED\n", text);
            return;
        }
        const uint32_t elapsedMs = platform::TickCount() - start;
        if (elapsedMs > kStallLimitMs) ReportStall(elapsedMs, text);
    }
}

std::string StallRing::GetText(int slot) {
    Ring& ring = GetRing();
    const std::lock_guard guard(ring.mutex);
    return ring.texts.at(static_cast<size_t>(slot));
}

uint32_t StallRing::GetCounter() {
    Ring& ring = GetRing();
    const std::lock_guard guard(ring.mutex);
    return ring.counter;
}
