#pragma once

#include <atomic>
#include <semaphore>

// Hand-off between the thread that processes a block and its assist thread, which takes the second channel or the
// second half of the block. The processing chain owns the record and the thread.
struct FrameworkWorkerRecord {
    int slot = 0;
    int row = 0;      // 0: the processing thread's own record, 1: the assist thread's
    int command = 0;  // what to run, written before start
    int block_count = 0;
    std::counting_semaphore<> start{0};
    std::counting_semaphore<> done{0};
    std::atomic<bool> finished = true;  // no thread is there to signal done

    void begin(int code) {
        command = code;
        start.release();
    }
    void wait() {
        if (!finished) done.acquire();
    }
};
