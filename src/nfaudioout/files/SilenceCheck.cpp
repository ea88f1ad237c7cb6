#include "nfaudioout/files/SilenceCheck.h"

#include <algorithm>

void CSilenceCheck::Init() {
    firstLoud_ = kNever;
    lastLoud_ = analysed_ = played_ = 0;
    isComplete_ = false;
}

void CSilenceCheck::Analyse(const int32_t* const* planes, int channelCount, int frames, bool wideScale) {
    const int32_t threshold = wideScale ? 65536 : 256;  // -42 dBFS
    const auto isLoud = [&](int frame) {
        return std::any_of(planes, planes + channelCount, [&](const int32_t* plane) {
            return plane[frame] >= threshold || plane[frame] <= -threshold;
        });
    };
    int first = 0, last = frames - 1;
    while (first < frames && !isLoud(first)) ++first;
    if (first < frames) {
        while (!isLoud(last)) --last;
        if (firstLoud_ == kNever) firstLoud_ = analysed_ + first;
        lastLoud_ = analysed_ + last;
    }
    analysed_ += frames;
}
