#include "corvex/input/network/SoftEnd.h"

#include <algorithm>

void CSoftEnd::Process(int32_t* const* pair, int frames) {
    for (int i = 0; i < frames; ++i) {
        const std::array<int32_t, 2> incoming{pair[0][i], pair[1][i]};
        const bool isSilent = std::ranges::all_of(
            incoming, [](int32_t sample) { return sample > -kSilentLevel && sample < kSilentLevel; });
        silentFrames_ = isSilent ? std::min(silentFrames_ + 1, kDelayFrames) : 0;
        gain_ = std::clamp(gain_ + (silentFrames_ < kSilentFrames ? 1 : -1), 0, kFadeFrames);

        std::array<int32_t, 2>& oldest = delay_[place_];
        for (int c = 0; c < 2; ++c) {
            pair[c][i] = static_cast<int32_t>(int64_t{oldest[c]} * gain_ / kFadeFrames);
        }
        oldest = incoming;
        place_ = (place_ + 1) % kDelayFrames;
    }
}
