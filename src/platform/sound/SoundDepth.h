#pragma once

#include <array>
#include <atomic>
#include <cstdint>

namespace platform {

// How many blocks the outputs of a card are kept filled. All but one are left when the next is due: so much too late
// its thread may wake, and nobody hears it. A machine that is late again and again, as virtual ones and desktops may
// be, gets some more, for all its cards and for as long as the process runs.
class CSoundDepth {
public:
    static constexpr int kUsualBlocks = 3;

    void Begin(int blockFrames, double rateHz);  // before the card starts
    int GetBlocks() const { return blocks_; }    // any thread

    // Audio thread, when blocks were lost. True when there are more from now on.
    [[nodiscard]] bool OnDropout(int64_t nowNs);

    static void ForgetForTest();  // what the machine needs

private:
    int CountBlocks(int ms) const;

    double blockMs_ = 0;
    std::atomic<int> blocks_{kUsualBlocks};
    std::array<int64_t, 2> dropoutsNs_{};  // the last ones, the older first
};

}  // namespace platform
