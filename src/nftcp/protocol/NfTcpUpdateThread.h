#pragma once

#include <atomic>
#include <functional>

#include "nfcommonlib/threads/SimpleThread.h"

// Sends the changes of one end in batches: soon after the first change, and then at most every 50 ms.
class CNfTcpUpdateThread : private CSimpleThreadHandler {
public:
    // The function sends what waits and says whether there was anything. It is also called ten times a second unasked.
    CNfTcpUpdateThread(const char* name, std::function<bool()> sendBatch);
    ~CNfTcpUpdateThread() override { Stop(); }

    [[nodiscard]] bool Start(int priority);
    void Stop() { thread_.Stop(); }
    void NoteChange();  // any thread

private:
    void ThreadProc(CSimpleThread& thread) override;

    const std::function<bool()> sendBatch_;
    std::atomic<bool> isWoken_{false};
    CSimpleThread thread_;
};
