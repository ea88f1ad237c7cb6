#pragma once

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <thread>

#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"

namespace platform {

// The loop of the GUI thread, which is the thread that constructs it. One pass runs the posted tasks in their order,
// then input, then the timers that are due, and then shows all that was presented meanwhile. Any of these may run the
// loop again, as a modal box does; the inner loop serves everything.
class CEventLoop {
public:
    using Task = std::function<void()>;
    using TimerId = uint64_t;  // never 0 and never used twice

    virtual ~CEventLoop() = default;
    CEventLoop(const CEventLoop&) = delete;
    CEventLoop& operator=(const CEventLoop&) = delete;

    // --- Any thread --------------------------------------------------------------------------------------------------
    void Post(Task task);
    // Ticks on the GUI thread until it is stopped. Ticks that the loop is too busy for are dropped.
    TimerId StartTimer(uint32_t periodMs, Task tick);
    void StopTimer(TimerId timer);
    // Ends every loop that runs, inner and outer, and all that are started later.
    void Quit(int exitCode);
    std::optional<int> GetExitCode() const;  // none before Quit
    bool IsGuiThread() const { return std::this_thread::get_id() == guiThread_; }

    // --- GUI thread --------------------------------------------------------------------------------------------------
    int Run();  // until Quit; returns its code
    // Until the condition holds, which is asked after each pass. False when Quit or the time limit came first.
    bool RunUntil(const std::function<bool()>& isDone, uint32_t limitMs = kForever);
    void RunPending();  // until nothing is left that can be done without waiting

    // Deletes posted tasks and timers unrun, while what they hold can still be let go.
    void DropTasks();

    // For timers that are kept elsewhere: called in each pass, returns the milliseconds until it has more to do.
    void SetTimerService(std::function<uint32_t()> serve) { timerService_ = std::move(serve); }

    // Shows what was presented. Only needed before the GUI thread blocks.
    virtual void Flush() = 0;

protected:
    CEventLoop() = default;

    virtual bool DispatchInput() = 0;  // true when there was any
    virtual void WaitForInput(uint32_t timeoutMs) = 0;

    CEvent wake_;  // set when another thread has brought work

private:
    struct Timer {
        uint32_t periodMs;
        TickMs startTick;
        std::shared_ptr<Task> tick;  // shared with a running call, which may stop its own timer
    };

    uint32_t RunPass();  // returns how long the loop may sleep
    bool RunPosted();
    void RunDueTimers();
    uint32_t GetIdleMs() const;

    const std::thread::id guiThread_ = std::this_thread::get_id();
    std::function<uint32_t()> timerService_;

    mutable std::mutex mutex_;  // guards the rest; never held while a task runs or is destroyed
    std::deque<Task> posted_;
    std::map<TimerId, Timer> timers_;
    TimerId lastTimerId_ = 0;
    std::optional<int> exitCode_;
};

}  // namespace platform
