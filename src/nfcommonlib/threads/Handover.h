#pragma once

#include <array>
#include <atomic>
#include <utility>

// A triple buffer: carries the newest value from one thread to another without locks or waits on either side. The
// reader, usually an audio thread, takes a value at the start of a block and keeps it until it takes again. It never
// releases memory: what it no longer uses is overwritten by a later Publish, on the writer's thread.
//
// One thread writes at a time and one reads; several of either kind need a lock among themselves.
template <class T>
class CHandover {
public:
    CHandover() = default;
    explicit CHandover(const T& first) { slots_.fill(first); }

    // --- The writer ---

    void Publish(T value) {
        Back() = std::move(value);
        Publish();
    }
    // In two steps, for a large value: Back holds an old one, to be overwritten in place.
    T& Back() { return slots_[back_]; }
    void Publish() { back_ = middle_.exchange(back_ | kFresh, std::memory_order_acq_rel) & kIndex; }

    // --- The reader ---

    // The newest value; it stays valid and unchanged by the other side until the next Take or Refresh.
    T& Take() {
        Refresh();
        return Front();
    }
    // In two steps: true when a newer value has become the Front.
    bool Refresh() {
        if (!IsFresh()) return false;
        front_ = middle_.exchange(front_, std::memory_order_acq_rel) & kIndex;
        return true;
    }
    T& Front() { return slots_[front_]; }
    const T& Front() const { return slots_[front_]; }
    bool IsFresh() const { return middle_.load(std::memory_order_relaxed) & kFresh; }

private:
    static constexpr unsigned kIndex = 3, kFresh = 4;

    std::array<T, 3> slots_{};
    unsigned back_ = 0;                // slot of the writer
    std::atomic<unsigned> middle_{1};  // slot that changes hands, with a mark when it holds something new
    unsigned front_ = 2;               // slot of the reader
};
