#pragma once

#include <algorithm>
#include <atomic>
#include <cstdint>

namespace aoip {

// Predicts when the audio thread will want its next block, so that the receive thread wakes once for each block and not
// for each packet. Times are those of platform::MonotonicNs.
class CBlockPace {
public:
    // The audio thread, as it begins a block of this length.
    void BeginBlock(int64_t nowNs, int64_t lengthNs) {
        lengthNs_ = std::max<int64_t>(lengthNs, 1);
        beginNs_ = nowNs;
    }

    // The latest moment at which to fetch what has arrived for a block that has not begun yet.
    int64_t GetNextFetchNs(int64_t nowNs) const {
        constexpr int64_t kFetchNs = 700'000;  // the thread's own time, when the machine is busy
        const int64_t lengthNs = lengthNs_, firstNs = beginNs_ - kFetchNs;
        const int64_t blocks = std::max<int64_t>(nowNs - firstNs, 0) / lengthNs + 1;
        return firstNs + blocks * lengthNs;
    }

private:
    std::atomic<int64_t> beginNs_{0}, lengthNs_{5'000'000};
};

}  // namespace aoip
