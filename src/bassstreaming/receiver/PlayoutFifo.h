#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>
#include <memory>

namespace bassstreaming {

// Stereo frames between one thread that puts and one that takes, without a lock. Its memory is not touched before it is
// used, so a receiver that is never switched on costs none.
class CPlayoutFifo {
public:
    void Create(int frames) {
        capacity_ = frames;
        for (auto& channel : channels_) channel = std::make_unique_for_overwrite<int32_t[]>(frames);
    }

    int GetFill() const {  // any thread
        const int64_t taken = taken_;
        return static_cast<int>(put_ - taken);
    }
    int GetFree() const { return capacity_ - GetFill(); }

    // What does not fit is lost.
    void Put(const int32_t* const* from, int frames) {
        frames = std::min(frames, GetFree());
        const int start = static_cast<int>(put_ % capacity_), first = std::min(frames, capacity_ - start);
        for (int c = 0; c < 2; ++c) {
            std::copy_n(from[c], first, channels_[c].get() + start);
            std::copy_n(from[c] + first, frames - first, channels_[c].get());
        }
        put_ += frames;
    }

    // For the side that takes; Get no more than it holds.
    void Get(int32_t* const* to, int frames) {
        const int start = static_cast<int>(taken_ % capacity_), first = std::min(frames, capacity_ - start);
        for (int c = 0; c < 2; ++c) {
            std::copy_n(channels_[c].get() + start, first, to[c]);
            std::copy_n(channels_[c].get(), frames - first, to[c] + first);
        }
        taken_ += frames;
    }
    void Discard(int frames) { taken_ += std::clamp(frames, 0, GetFill()); }
    void Clear() { Discard(capacity_); }

private:
    std::unique_ptr<int32_t[]> channels_[2];
    int capacity_ = 0;
    std::atomic<int64_t> put_{0}, taken_{0};
};

}  // namespace bassstreaming
