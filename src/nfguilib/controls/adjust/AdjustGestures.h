#pragma once

#include <optional>
#include <vector>

#include "nfcommonlib/audio/rates/Averager.h"
#include "platform/threads/Clock.h"

// How an adjust bar reads the hand that holds it. Pixels are those of a 96 dpi screen.
namespace nfgui {

// Turns movement into positions: a slow hand moves by single ones, a brisk one by thousands.
class CDragAccelerator {
public:
    CDragAccelerator();

    void Reset();
    // Positions for each pixel of this move. `speed` weighs the pixels; `fine` makes the moves count as ten times
    // rarer.
    float AddMove(float pixels, float speed, bool fine, platform::TickMs now);

private:
    CAverager intervalMs_;
    CAverager speed_;           // in 1/100 pixel a move
    CAverager sustainedSpeed_;  // the same, since the hand last turned round
    std::optional<platform::TickMs> lastMoveTick_;
    std::optional<bool> isRightward_;
};

// A finger slips as it lifts. This remembers the positions of the last moments, to find the one that was meant.
class CReleaseFilter {
public:
    void Begin(int length, int position);  // length 0: off
    void Add(int position);

    bool HasEnoughSamples() const;
    std::optional<int> FindRestingPosition() const;  // none when it moved during the older half

private:
    std::vector<int> ring_;
    size_t next_ = 0;
    size_t sampleCount_ = 0;
};

// Recognises double taps. The first tap may have moved the bar, so the position from before it is kept.
class CDoubleTap {
public:
    void OnPress(int position, platform::TickMs now);
    bool OnRelease(platform::TickMs now);    // true when it ends a double tap
    std::optional<int> TakeSavedPosition();  // once in a run of taps, and only for its second

private:
    std::optional<platform::TickMs> pressTick_;
    std::optional<platform::TickMs> previousPressTick_;
    std::optional<int> savedPosition_;
    int pressesInRun_ = 0;
    int unpairedPresses_ = 0;
};

}  // namespace nfgui
