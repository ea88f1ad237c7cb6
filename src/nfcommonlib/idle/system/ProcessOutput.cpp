#include "nfcommonlib/idle/system/ProcessOutput.h"

#include <algorithm>

#include "platform/threads/Clock.h"

namespace {

constexpr uint32_t kReadPauseMs = 200;

}  // namespace

bool CreateProcess_CaptureOutput::Run() {
    waitForExit = false;
    captureOutput_ = true;
    if (!CreateProcessHelper(*this)) return false;
    output.clear();
    const platform::TickMs startTick = platform::TickCount();
    const auto limitMs = static_cast<uint32_t>(std::max(timeoutMs, 0));
    for (bool isOpen = true;;) {
        const uint32_t elapsedMs = platform::TickCount() - startTick;
        if (elapsedMs >= limitMs || IsFull()) break;
        const uint32_t pauseMs = std::min(kReadPauseMs, limitMs - elapsedMs);
        // Its end counts, not that of the output: what it has started itself may hold that open for ever.
        const bool hasEnded = !process.IsRunning();
        if (isOpen && !hasEnded) {
            isOpen = Collect(pauseMs);
        } else if (hasEnded || process.Wait(pauseMs)) {
            break;
        }
    }
    while (!IsFull()) {
        const size_t before = output.size();
        if (!Collect(0) || output.size() == before) break;
    }
    return !output.empty();
}

bool CreateProcess_CaptureOutput::IsFull() const {
    return output.size() >= static_cast<size_t>(std::max(maxOutput, 0));
}

bool CreateProcess_CaptureOutput::Collect(uint32_t waitMs) {
    std::string piece;
    const bool isOpen = process.ReadOutput(piece, waitMs);
    output += piece;
    if (IsFull()) output.resize(static_cast<size_t>(std::max(maxOutput, 0)));
    return isOpen;
}
