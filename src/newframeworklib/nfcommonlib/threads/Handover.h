#pragma once

#include <array>
#include <atomic>
#include <utility>

// Carries a value from a thread that computes it to an audio thread that uses it, without locks, waits or releases of
// memory on the audio side. The audio thread takes the newest value at the start of a block and keeps it until it takes
// again; what it no longer uses is overwritten by a later Publish, on the thread that calls that.
//
// One thread publishes at a time (callers see to it), and one takes.
template <class T>
class CHandover {
public:
    CHandover() = default;
    explicit CHandover(const T& first) { slots_.fill(first); }

    void Publish(T value) {
        slots_[back_] = std::move(value);
        back_ = middle_.exchange(back_ | kFresh, std::memory_order_acq_rel) & kIndex;
    }

    // The newest value; it stays valid and unchanged by the other side until the next call.
    T& Take() {
        if (middle_.load(std::memory_order_relaxed) & kFresh)
            front_ = middle_.exchange(front_, std::memory_order_acq_rel) & kIndex;
        return slots_[front_];
    }

private:
    static constexpr unsigned kIndex = 3, kFresh = 4;

    std::array<T, 3> slots_{};
    unsigned back_ = 0;                // slot of the publishing thread
    std::atomic<unsigned> middle_{1};  // slot that changes hands, with a mark when it holds something new
    unsigned front_ = 2;               // slot of the taking thread
};
