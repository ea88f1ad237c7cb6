#include "stereogen/idle/modules/LookaheadLimiter.h"

#include <algorithm>
#include <utility>

namespace {

constexpr float kLimit = 32767;

}  // namespace

void LookaheadLimiter::Configure() {
    rampLength_ = lookahead / subBlock / 2;
    if (std::exchange(delay_, lookahead / 2) == delay_) return;
    ring_.fill(0);
    history_.fill(0);
    position_ = newest_ = 0;
    counter_ = -1;
    over_ = slope_ = 0;
}

float LookaheadLimiter::ProcessSample(float x, float& gainOut) {
    const float delayed = std::exchange(ring_[position_], x);
    if (++counter_ >= subBlock) {
        counter_ = 0;
        Entry(0) = PeakOfSubBlock();
        DrawRamp(0, rampLength_ - 1);  // up to the newest peak
        DrawRamp(rampLength_, 1);      // down from the one that has just left the delay
        slope_ = (std::max(0.0f, Target() - kLimit) - over_) / static_cast<float>(subBlock);
        newest_ = (newest_ + 1) % static_cast<int>(history_.size());
    }
    position_ = (position_ + 1) & (delay_ - 1);
    over_ += slope_;
    gainOut = kLimit / (over_ + kLimit);
    return outputRemoved ? delayed - gainOut * delayed : gainOut * delayed;
}

float LookaheadLimiter::PeakOfSubBlock() const {
    float peak = 0;
    for (int age = 1; age <= subBlock; ++age) {
        const float sample = ring_[(position_ - age) & (delay_ - 1)];
        peak = std::max({peak, sample * posScale, -sample * negScale});
    }
    return peak;
}

// Raises the entries from the first one towards the peak. The ramp starts at 0, and anew from each entry that stands
// above it but below the straight line from the limit to the peak.
void LookaheadLimiter::DrawRamp(int peakAge, int firstAge) {
    const float peak = Entry(peakAge);
    const int direction = peakAge > firstAge ? 1 : -1;
    const float lineStep = (peak - kLimit) / static_cast<float>(rampLength_);
    float ramp = 0, step = peak / static_cast<float>(rampLength_), line = kLimit;
    for (int toGo = rampLength_ - 1, age = firstAge; toGo > 0; --toGo, age += direction) {
        ramp += step;
        line += lineStep;
        float& entry = Entry(age);
        if (ramp >= entry) {
            entry = ramp;
        } else if (line > entry) {
            ramp = entry;
            step = (peak - entry) / static_cast<float>(toGo);
        }
    }
}

// The outline where the signal leaves the delay. The gain doesn't recover while a higher peak is still to come.
float LookaheadLimiter::Target() {
    float target = std::max({Entry(rampLength_ - 1), Entry(rampLength_ - 2), 0.0f});
    for (int age = 1; age <= rampLength_ - 3; ++age) {
        target = std::max(target, std::min(kLimit + over_, Entry(age)));
    }
    return target;
}
