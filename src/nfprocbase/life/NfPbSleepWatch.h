#pragma once

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/system/SleepWatch.h"

// Has the engine stop its sound devices before the computer sleeps, and start them when it has woken.
class CNfPbSleepWatch : private CSimpleThreadHandler {
public:
    explicit CNfPbSleepWatch(platform::CSleepWatch::Callback onChange) : watch_(std::move(onChange)) {}
    ~CNfPbSleepWatch() override { Stop(); }

    void Start() { thread_.Start(); }
    void Stop() { thread_.Stop(); }

private:
    void ThreadProc(CSimpleThread& thread) override;

    platform::CSleepWatch watch_;
    CSimpleThread thread_{"CNfPbSleepWatch::thread", this};
};
