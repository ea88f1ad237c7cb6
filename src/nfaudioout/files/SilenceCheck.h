#pragma once

#include <atomic>
#include <cstdint>
#include <limits>

// Finds where the sound of a file begins and ends. A decoder's thread analyses what it decodes, ahead of the thread
// that plays and counts.
class CSilenceCheck {
public:
    void Init();  // before each file, while neither thread uses it

    // The decoder. Samples have 24 bits with wideScale, else 16.
    void Analyse(const int32_t* const* planes, int channelCount, int frames, bool wideScale);
    void SetComplete() { isComplete_ = true; }

    // The player.
    void AddPlayed(int frames) { played_ += frames; }
    bool HasSoundBegun() const { return played_ > firstLoud_; }
    bool HasSoundAhead(int frames) const { return played_ + frames < lastLoud_; }  // beyond so many more
    bool IsAtSoundEnd() const { return isComplete_ && played_ >= lastLoud_; }

private:
    static constexpr int64_t kNever = std::numeric_limits<int64_t>::max();

    std::atomic<int64_t> firstLoud_{kNever}, lastLoud_{0};
    std::atomic<bool> isComplete_{false};
    int64_t analysed_ = 0;
    int64_t played_ = 0;
};
