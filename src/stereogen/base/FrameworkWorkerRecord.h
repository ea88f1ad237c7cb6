#pragma once

#include <atomic>

#include "platform/threads/Event.h"

// Hand-off between the thread that processes a block and its assist thread, which takes the second channel or the
// second half of the block. The processing chain owns the record and the thread.
struct FrameworkWorkerRecord {
    int slot = 0;
    int row = 0;      // 0: the processing thread's own record, 1: the assist thread's
    int command = 0;  // what to run, written before start is set
    int block_count = 0;
    platform::CEvent start;
    platform::CEvent done;
    std::atomic<bool> finished = true;  // no thread is there to set done

    void begin(int code) {
        command = code;
        start.Set();
    }
    void wait() {
        if (!finished) done.Wait();
    }
};
