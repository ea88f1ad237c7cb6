#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <span>

#include "nfcommonlib/data/buffers/Fifo.h"
#include "nfcommonlib/threads/SimpleThread.h"

namespace nfgui {

// Takes samples from the thread that delivers audio to whoever analyses them, without a lock. What does not fit is
// lost.
class CSampleQueue {
public:
    using Consumer = std::function<void(std::span<const int32_t>)>;

    // 16-bit samples come out at the scale of 24.
    void Put(std::span<const int32_t> samples, bool is24Bit);
    int GetCount() const { return fifo_.GetUsed() / kSampleBytes; }
    void Drain(const Consumer& consumer);  // what waits now, in pieces

private:
    static constexpr int kSampleBytes = sizeof(int32_t), kPieceSamples = 512;
    CFifo fifo_{65536 * kSampleBytes};
};

// Such a queue with a thread of its own at the far end. Its owner declares it after all that the consumer uses.
class CAnalyserFeed : private CSimpleThreadHandler {
public:
    CAnalyserFeed(const char* threadName, CSampleQueue::Consumer consumer);
    ~CAnalyserFeed() override { thread_.Stop(); }

    void SetSampleRate(int hz);  // for the pace at which the thread works
    void AddSamples(std::span<const int32_t> samples, bool is24Bit);

private:
    void ThreadProc(CSimpleThread& thread) override;

    const CSampleQueue::Consumer consumer_;
    CSampleQueue queue_;
    std::atomic<int> worthWakingFor_{0};  // samples
    CSimpleThread thread_;
};

}  // namespace nfgui
