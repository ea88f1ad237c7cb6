#pragma once

#include <cstdint>

// Timers of the GUI programs. They tick on the thread that started them, whenever its message loop calls
// ServeGuiTimers; ticks that the loop misses are dropped.

class CGuiTimer;

class CGuiTimer_Handler {
public:
    virtual void OnGuiTimer(CGuiTimer* timer) = 0;

protected:
    ~CGuiTimer_Handler() = default;
};

class CGuiTimer {
public:
    CGuiTimer() = default;
    virtual ~CGuiTimer() { Stop(); }
    CGuiTimer(const CGuiTimer&) = delete;
    CGuiTimer& operator=(const CGuiTimer&) = delete;

    void SetHandler(CGuiTimer_Handler* handler) { handler_ = handler; }
    void Start(int periodMs);  // a running timer starts anew; without a handler it stays stopped
    void Stop();
    bool IsRunning() const { return id_ != 0; }

private:
    friend uint32_t ServeGuiTimers();
    CGuiTimer_Handler* handler_ = nullptr;
    uint32_t id_ = 0;  // 0: not running
};

// Calls the due timers of this thread, which may start, stop and destroy any timer of this thread. Returns the
// milliseconds until the next one is due, platform::kForever without timers.
uint32_t ServeGuiTimers();

// --- Idle: no program switches these on ---

// A timer and its handler in one, for debug pages.
class CGuiDebugTimer : private CGuiTimer_Handler {
public:
    CGuiDebugTimer() { timer_.SetHandler(this); }
    virtual ~CGuiDebugTimer() = default;
    void Start(int periodMs) { timer_.Start(periodMs); }
    void Stop() { timer_.Stop(); }

protected:
    virtual void OnDebugTimer() = 0;

private:
    void OnGuiTimer(CGuiTimer*) override { OnDebugTimer(); }
    CGuiTimer timer_;
};
