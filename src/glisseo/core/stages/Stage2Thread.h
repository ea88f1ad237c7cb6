#pragma once

#include <atomic>
#include <functional>

#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/threads/Event.h"

// Idle: the engine does both stages on its audio thread. Does Stage 2 of one block while the audio thread does Stage 1
// of the next. Both operations are the audio thread's; from Begin until Wait returns, the block and all that belongs to
// Stage 2 are this thread's alone.
class CStage2Thread : private CSimpleThreadHandler {
public:
    explicit CStage2Thread(std::function<void()> work);
    ~CStage2Thread() override;

    void Begin();
    void Wait();  // ends also when the thread has

private:
    void ThreadProc(CSimpleThread& thread) override;

    const std::function<void()> work_;
    std::atomic<bool> busy_{false};
    platform::CEvent done_;
    CSimpleThread thread_{"CGlisseoCore::thread", this};
};
