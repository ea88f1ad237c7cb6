#include "corvex/input/SourceMeter.h"

#include <algorithm>

void CSourceMeter::Process(bool isPresent, bool isHeard, int frames) {
    const auto countOn = [](int32_t count, int32_t by) { return std::min(count + by, kForEver); };
    const auto longestPause = static_cast<int32_t>(SourceSound::kLongestPauseS * sampleRate_);
    const int32_t silent = silentFrames_;
    if (isHeard) {
        const bool isGapOfWords = silent < SourceSound::kHeardS * sampleRate_;
        backFrames_ = countOn(backFrames_, frames + (isGapOfWords ? silent : 0));
        silentFrames_ = 0;
    } else {
        silentFrames_ = countOn(silent, frames);
        if (silentFrames_ > longestPause) backFrames_ = 0;
    }
    isPresent_ = isPresent;
    absentFrames_ = isPresent ? 0 : countOn(absentFrames_, frames);
    if (isPresent && isHeard) isVisiting_ = true;
    if (absentFrames_ >= longestPause) isVisiting_ = false;  // a sender that stutters is not a new one each time
}

SourceSound CSourceMeter::Get() const {
    const double rate = sampleRate_;
    return {.silentS = silentFrames_ / rate,
            .backS = backFrames_ / rate,
            .isVisiting = isVisiting_,
            .isPresent = isPresent_};
}
