#pragma once

#include <atomic>
#include <cstdint>

// Hands the latest value of a large record from one thread to another. Neither side ever waits: three copies exist, one
// that the writer fills, one that the reader holds and one between them. Several writers (or readers) need a lock among
// themselves.
template <class T>
class LatestValue {
public:
    // Writer: fill the record, then publish it. The record holds an old value at first.
    T& Back() { return copies_[back_]; }
    void Publish() { back_ = middle_.exchange(back_ | kFresh, std::memory_order_acq_rel) & kIndex; }

    // Reader: true when a newer record was published since the last call; Front is that record then.
    bool Take() {
        if (!IsFresh()) return false;
        front_ = middle_.exchange(front_, std::memory_order_acq_rel) & kIndex;
        return true;
    }
    bool IsFresh() const { return middle_.load(std::memory_order_relaxed) & kFresh; }
    const T& Front() const { return copies_[front_]; }

private:
    static constexpr uint32_t kIndex = 3, kFresh = 4;

    T copies_[3]{};
    uint32_t back_ = 0;
    std::atomic<uint32_t> middle_{1};
    uint32_t front_ = 2;
};
