#include "sentrybox/ShellSetup.h"

#include <algorithm>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "platform/system/MessageWindow.h"
#include "platform/threads/Clock.h"

namespace sentrybox {

std::string ShellSetup::GetSettingsPath() const {
    return GetModuleIniPath(programPath);
}

bool ShellSetup::WaitUntil(const Condition& isDone, uint32_t limitMs) const {
    constexpr uint32_t kPollMs = 50;
    const platform::TickMs startTick = platform::TickCount();
    while (!isDone()) {
        const uint32_t elapsedMs = limitMs == platform::kForever ? 0 : platform::TickCount() - startTick;
        if (IsStopRequested() || elapsedMs >= limitMs) return false;
        platform::ServeWindowMessages(std::min(kPollMs, limitMs - elapsedMs));
    }
    return true;
}

void ShellSetup::Pause(int ms) const {
    if (ms > 0) WaitUntil([] { return false; }, static_cast<uint32_t>(ms));
}

}  // namespace sentrybox
