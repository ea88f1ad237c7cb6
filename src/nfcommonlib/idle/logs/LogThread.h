#pragma once

#include <string>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/SimpleThread.h"

// Idle; CLogMgr (logs/LogMgr.h) is what runs. Appends to a file whatever one other thread puts into its FIFO, within
// ten seconds, or at once after a Wake.
class CLogThread : public CSimpleThreadHandler {
public:
    CLogThread() = default;
    ~CLogThread() override;

    void Start(const std::string& path);
    void Wake() { thread_.Wake(); }
    CFifo& GetFifo() { return fifo_; }

    // How many run in the process, for its status line.
    static int GetActiveCount();

private:
    void ThreadProc(CSimpleThread& thread) override;
    void WriteOut();

    std::string path_;
    CFifo fifo_{65536};
    bool registered_ = false;
    CSimpleThread thread_{"CLogThread::thread", this};
};
