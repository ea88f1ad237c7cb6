#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/sound/SoundDriver.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

namespace platform {

inline constexpr int kTimeCriticalLevel = 15;

// The thread on which a sound driver calls back: with the highest priority that audio may have, where the system grants
// it. When processing fails on it, the thread ends and asks for a restart of the device.
class CSoundThread {
public:
    ~CSoundThread() { Stop(); }

    [[nodiscard]] bool Start(const std::string& name, bool isRealtime, ISoundDriverCallback& callback,
                             std::function<void()> body);
    void SignalStop();  // waits for nothing
    void Stop();        // returns when the body has

    // For the body.
    bool IsStopping() const { return stopping_; }
    void WaitForStop(uint32_t timeoutMs) { stopEvent_.Wait(timeoutMs); }

private:
    CThread thread_;
    std::atomic<bool> stopping_{false};
    CEvent stopEvent_{ResetMode::Manual};
};

}  // namespace platform
