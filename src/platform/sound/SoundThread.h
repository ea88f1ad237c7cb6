#pragma once

#include <atomic>
#include <functional>
#include <string>

#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

namespace platform {

inline constexpr int kTimeCriticalLevel = 15;

// The thread on which a sound device calls back: with the highest priority that audio may have, where the system grants
// it.
class CSoundThread {
public:
    ~CSoundThread() { Stop(); }

    // The body answers false when its device is gone. That, or an exception out of the processing, ends the thread, and
    // onFailure is its last act.
    [[nodiscard]] bool Start(const std::string& name, bool isRealtime, std::function<bool()> body,
                             std::function<void()> onFailure);
    void RequestStop();  // waits for nothing
    void Stop();         // returns when the body has

    // For the body.
    bool IsStopping() const { return stopping_; }
    void WaitForStop(uint32_t timeoutMs) { stopEvent_.Wait(timeoutMs); }

private:
    CThread thread_;
    std::atomic<bool> stopping_{false};
    CEvent stopEvent_{ResetMode::Manual};
};

}  // namespace platform
