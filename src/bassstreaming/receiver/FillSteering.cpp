#include "bassstreaming/receiver/FillSteering.h"

#include <cstdlib>
#include <utility>

namespace bassstreaming {
namespace {

constexpr int kTicksPerSecond = 48000 / kPlayoutTickFrames;

struct Step {
    int toleranceFrames, ppm;
    bool IsNeeded(int lack) const { return std::abs(lack) > toleranceFrames; }
    int Towards(int lack) const { return lack > 0 ? ppm : -ppm; }
};
constexpr Step kFine{64, 100}, kCoarse{512, 1000}, kCatchUp{1536, 5000};

}  // namespace

CFillSteering::CFillSteering() {
    second_.SetLength(kTicksPerSecond, 0);
    tenSeconds_.SetLength(10 * kTicksPerSecond, 0);
    hundredSeconds_.SetLength(100 * kTicksPerSecond, 0);
    steps_.SetLength(3 * kTicksPerSecond, 0);
}

void CFillSteering::Tick(int fill, int target) {
    second_.Add(fill);
    correctionPpm_ = steps_.Add(ChooseStepPpm(target - tenSeconds_.Add(fill), target - hundredSeconds_.Add(fill)));
}

void CFillSteering::Rest() {
    for (CAverager* const fills : {&second_, &tenSeconds_, &hundredSeconds_}) fills->Reset();
    isCatchUpWanted_ = false;
    isCatchingUp_ = false;
    correctionPpm_ = steps_.Add(0);
}

int CFillSteering::ChooseStepPpm(int lackOfTenSeconds, int lackOfHundredSeconds) {
    const bool isBelow = lackOfTenSeconds > 0;
    if (std::exchange(isCatchUpWanted_, false)) {
        isCatchingUp_ = true;
        catchesUpFromBelow_ = isBelow;
    }
    if (!kCatchUp.IsNeeded(lackOfTenSeconds) || isBelow != catchesUpFromBelow_) isCatchingUp_ = false;
    if (isCatchingUp_) return kCatchUp.Towards(lackOfTenSeconds);
    if (kCoarse.IsNeeded(lackOfTenSeconds)) return kCoarse.Towards(lackOfTenSeconds);
    return kFine.IsNeeded(lackOfHundredSeconds) ? kFine.Towards(lackOfHundredSeconds) : 0;
}

}  // namespace bassstreaming
