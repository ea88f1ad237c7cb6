#pragma once

#include <atomic>

#include "nfcommonlib/audio/rates/Averager.h"

namespace bassstreaming {

// Averages are taken once in this many frames, whatever the length of the engine's blocks.
inline constexpr int kPlayoutTickFrames = 480;

// Keeps a FIFO at its target fill although the sender's clock is not ours, by bending the resampler's ratio: by 0.01 %
// for a small lasting error, by 0.1 % for a larger one, and by 0.5 % to catch up with a new target.
// Tick, Rest and CatchUp are the audio thread's.
class CFillSteering {
public:
    CFillSteering();

    void Tick(int fill, int target);
    void Rest();  // a tick while nothing plays
    void CatchUp() { isCatchUpWanted_ = true; }

    double GetCorrection() const { return 1 + correctionPpm_ * 1e-6; }  // above 1 fills the FIFO
    bool IsCatchingUp() const { return isCatchingUp_; }
    // Frames; the one given while there is no average yet.
    int GetFillOfSecond(int fill) const { return second_.GetCount() > 0 ? second_.GetAverage() : fill; }
    int GetFillOfTenSeconds(int fill) const { return tenSeconds_.GetCount() > 0 ? tenSeconds_.GetAverage() : fill; }

private:
    int ChooseStepPpm(int lackOfTenSeconds, int lackOfHundredSeconds);

    CAverager second_, tenSeconds_, hundredSeconds_, steps_;
    bool isCatchUpWanted_ = false, catchesUpFromBelow_ = false;
    std::atomic<bool> isCatchingUp_{false};
    std::atomic<int> correctionPpm_{0};
};

}  // namespace bassstreaming
