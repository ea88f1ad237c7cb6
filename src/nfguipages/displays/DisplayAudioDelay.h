#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <mutex>
#include <span>
#include <vector>

#include "newframeworklib/audio/NfAudioDelay.h"

namespace nfgui {

// The delay line in front of a display. The GUI thread gives it its memory, so that the audio thread never allocates.
class CDisplayAudioDelay {
public:
    // GUI thread. What the line holds stays as long as it is long enough.
    void Configure(int channels, int delayFrames);
    void Clear() { Configure(0, 0); }  // until the next Configure no block passes

    // Audio thread. Hands the delayed buffers to `take`; the block is lost while the line is being changed.
    template <class Take>
    void Process(std::span<const int32_t* const> input, int frames, Take take) {
        const std::unique_lock guard(lock_, std::try_to_lock);
        if (!guard || input.size() != buffers_.size()) return;
        std::copy(input.begin(), input.end(), buffers_.begin());
        if (line_) line_->Process(buffers_, frames, delayFrames_);
        take(std::span<const int32_t* const>(buffers_));
    }

private:
    std::mutex lock_;
    std::unique_ptr<CNfAudioDelay> line_;  // none before the first delay
    std::vector<const int32_t*> buffers_;
    int delayFrames_ = 0;
};

}  // namespace nfgui
