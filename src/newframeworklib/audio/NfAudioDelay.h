#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

// Delays the channels of an audio set by up to a fixed time. The history is kept with a delay of 0 too, so that a delay
// that is switched on begins with what was played last.
class CNfAudioDelay {
public:
    CNfAudioDelay(int channels, int maxDelay, int maxBlock);

    int GetMaxDelay() const { return static_cast<int>(length_ - maxBlock_); }

    // Takes in one buffer per channel and puts others in their place, which are valid until the next call. Audio
    // thread.
    void Process(std::span<const int32_t*> buffers, int frames, int delay);

private:
    const size_t maxBlock_, length_;
    size_t position_ = 0;           // where the next block goes
    std::vector<int32_t> history_;  // a ring of length_ for each channel
    std::vector<int32_t> output_;   // maxBlock_ for each
};
