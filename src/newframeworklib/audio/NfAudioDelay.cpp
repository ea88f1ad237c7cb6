#include "newframeworklib/audio/NfAudioDelay.h"

#include <algorithm>

CNfAudioDelay::CNfAudioDelay(int channels, int maxDelay, int maxBlock)
    : maxBlock_(static_cast<size_t>(maxBlock)),
      length_(static_cast<size_t>(maxDelay) + maxBlock_),
      history_(static_cast<size_t>(channels) * length_),
      output_(static_cast<size_t>(channels) * maxBlock_) {}

void CNfAudioDelay::Process(std::span<const int32_t*> buffers, int frames, int delay) {
    const size_t count = static_cast<size_t>(frames);
    const size_t untilWrap = std::min(count, length_ - position_);
    const size_t from = (position_ + length_ - static_cast<size_t>(delay)) % length_;
    const size_t readUntilWrap = std::min(count, length_ - from);
    for (size_t channel = 0; channel < buffers.size(); ++channel) {
        int32_t* const ring = &history_[channel * length_];
        std::copy_n(buffers[channel], untilWrap, ring + position_);
        std::copy_n(buffers[channel] + untilWrap, count - untilWrap, ring);
        if (delay == 0) continue;
        int32_t* const out = &output_[channel * maxBlock_];
        std::copy_n(ring + from, readUntilWrap, out);
        std::copy_n(ring, count - readUntilWrap, out + readUntilWrap);
        buffers[channel] = out;
    }
    position_ = (position_ + count) % length_;
}
