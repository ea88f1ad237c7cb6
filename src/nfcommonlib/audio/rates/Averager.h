#pragma once

#include <atomic>
#include <cstdint>
#include <memory>
#include <vector>

class CRWLock;

// Average of the newest integers, with some values skipped after each reset. One thread adds; any thread may ask for
// the average and the count. The lock is for owners that resize it while another thread adds or asks for the extremes.
class CAverager {
public:
    CAverager();
    virtual ~CAverager();

    void SetLength(int length, int warmUp, bool withLock = false);  // empties it, unless the length stays the same
    int Add(int value);                                             // returns the new average
    void Fill(int value);                                           // as if full of this value
    void KeepNewest(int count);
    int Reset();  // returns the number of values that will be skipped
    void SkipNext(int count) { skip_ = count; }

    int GetAverage() const;  // 0 when empty
    double GetAverageDouble() const;
    int GetMax() const;
    int GetMin() const;
    int GetLength() const { return length_; }
    int GetCount() const { return count_.load(std::memory_order_relaxed); }
    bool IsFull() const { return GetCount() == length_; }

private:
    template <class Better>
    int FindExtreme(Better better) const;

    std::vector<int> ring_;
    int length_ = 0;
    int next_ = 0;
    int skip_ = 0;
    int warmUp_ = 0;
    std::atomic<int64_t> sum_{0};
    std::atomic<int> count_{0};
    std::unique_ptr<CRWLock> lock_;
};
