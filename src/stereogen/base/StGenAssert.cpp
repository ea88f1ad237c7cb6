#include "stereogen/base/StGenAssert.h"

#include <array>
#include <atomic>
#include <cstdint>

#include "stereogen/base/StGenLastError.h"

namespace {

// One entry for each text that ever failed; there are some thirty in the code.
struct FailedCheck {
    std::atomic<const char*> message = nullptr;
    std::atomic<uint32_t> count = 0;
};
constinit std::array<FailedCheck, 64> failed_checks;

FailedCheck* entry_of(const char* message) {
    for (FailedCheck& entry : failed_checks) {
        const char* found = nullptr;
        if (entry.message.compare_exchange_strong(found, message) || found == message) return &entry;
    }
    return nullptr;
}

}  // namespace

void StGenAssert(bool condition, const char* message) {
    if (condition) return;
    StGenSetLastError(message);
    if (FailedCheck* entry = entry_of(message)) ++entry->count;
}

void StGenTakeFailedAsserts(const std::function<void(const std::string& line)>& write) {
    for (FailedCheck& entry : failed_checks) {
        const uint32_t count = entry.count.exchange(0);
        if (count == 0) continue;
        std::string line = std::string("Quillon Tessaline: ASSERT failed: ") + entry.message.load();
        if (count > 1) line += " (" + std::to_string(count) + " times)";
        write(line);
    }
}
