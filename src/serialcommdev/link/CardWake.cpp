#include "serialcommdev/link/CardWake.h"

#include "platform/threads/Clock.h"
#include "serialcommdev/link/BackPanelComm.h"

namespace serialcommdev {

bool WakeCard(const std::string& portName, const std::string& mode, const std::vector<std::string>& commands) {
    constexpr uint32_t kOpenLimitMs = 10000, kOpenPauseMs = 200, kSendPauseMs = 100;
    constexpr int kSends = 3;
    if (platform::FindSerialDevice(portName).empty()) return false;

    CBackPanelComm card;
    const platform::TickMs start = platform::TickCount();
    while (card.InitBoard(portName, mode, false) != InitResult::Ready) {
        platform::SleepMs(kOpenPauseMs);
        if (platform::TickCount() - start >= kOpenLimitMs) return false;
    }
    for (const std::string& command : commands) {
        for (int i = 0; i < kSends && !card.Send(command); ++i) platform::SleepMs(kSendPauseMs);
    }
    return true;
}

}  // namespace serialcommdev
