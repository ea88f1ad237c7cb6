#include "glisseo/dynamics/NewNatl.h"

#include <algorithm>
#include <cstdlib>

#include "glisseo/dynamics/GainCurve.h"

void CNatlFilter::Set(const std::array<uint8_t, 4>& shifts, bool fourStages) {
    for (size_t i = 0; i < shifts_.size(); ++i) shifts_[i] = shifts[i % shifts.size()];
    fourStages_ = fourStages;
}

int32_t CNatlFilter::Smooth(int32_t gain) {
    const size_t count = fourStages_ ? 4 : 8;
    for (size_t i = 0; i < count; ++i) gain = stages_[i] += (gain - stages_[i]) >> shifts_[i];
    return gain;
}

CNewNatl::LookaheadEntry CNewNatl::LookaheadTable(int lookahead, bool fourStages) {
    static constexpr struct {
        int lookahead;
        std::array<uint8_t, 4> fourStages, eightStages;
    } kTable[] = {
        {25, {1, 1, 1, 2}, {1, 1, 1, 1}}, {36, {1, 2, 2, 2}, {1, 1, 1, 2}}, {48, {2, 2, 2, 2}, {1, 2, 1, 2}},
        {60, {2, 2, 2, 3}, {1, 2, 2, 2}}, {96, {3, 3, 3, 3}, {2, 3, 2, 3}}, {192, {4, 4, 4, 4}, {3, 4, 3, 4}},
    };
    for (const auto& entry : kTable)
        if (entry.lookahead == lookahead)
            return {lookahead, fourStages ? entry.fourStages : entry.eightStages, fourStages};
    return {lookahead, {}, fourStages};
}

CNewNatl::CNewNatl() {
    Configure(0, 0, INT32_MAX);
}

void CNewNatl::Configure(int delay, int lookahead, int32_t threshold) {
    delay_ = std::max(delay, 0);
    lookahead_ = std::clamp(lookahead, 0, delay_);
    if (threshold != kKeepThreshold) threshold_ = threshold;
    const auto needed = static_cast<size_t>(delay_ + kChunk);
    if (line_.size() < needed) line_.resize(needed);
    ClearHistory();
    smoother_.Settle(kUnityGain);
    slots_ = {};
    targetGain_ = minimumGain = releaseTarget = kUnityGain;
    releaseState = kUnityGain << 13;
    gainMeter = kUnityGain << 7;
    releaseShiftFast_ = releaseShiftSlow_ = 0;
    gainFloor = 0;
}

void CNewNatl::ConfigureForLookahead(int delay, const LookaheadEntry& entry) {
    Configure(delay, entry.lookahead, kKeepThreshold);
    smoother_.Set(entry.shifts, entry.fourStages);
}

void CNewNatl::ConfigureExplicit(int delay, int lookahead, int32_t threshold, int shift0, int shift1, int shift2,
                                 int shift3) {
    Configure(delay, lookahead, threshold);
    const auto shift = [](int value) { return static_cast<uint8_t>(value); };
    smoother_.Set({shift(shift0), shift(shift1), shift(shift2), shift(shift3)}, false);
}

void CNewNatl::SetReleaseShifts(int fast, int slow) {
    releaseShiftFast_ = fast;
    releaseShiftSlow_ = slow;
}

void CNewNatl::ClearHistory() {
    std::fill(line_.begin(), line_.end(), 0);
}

// True when a peak's time is over.
bool CNewNatl::ExpireSlots() {
    bool changed = false;
    for (HoldSlot& slot : slots_) {
        if (slot.count > 0) --slot.count;
        if (slot.count == 0 && slot.peak != 0) {
            slot.peak = 0;
            changed = true;
        }
    }
    return changed;
}

void CNewNatl::HoldPeak(int32_t peak) {
    auto slot = std::find_if(slots_.begin(), slots_.end(), [peak](const HoldSlot& each) { return each.peak < peak; });
    if (slot == slots_.end())
        slot = std::min_element(slots_.begin(), slots_.end(),
                                [](const HoldSlot& a, const HoldSlot& b) { return a.peak < b.peak; });
    *slot = {std::max(slot->peak, peak), lookahead_ + (lookahead_ >> 2)};
}

int32_t CNewNatl::GetReleasedTarget() {
    if (releaseShiftFast_ == 0) return std::max(targetGain_, gainFloor);
    const int32_t wanted = targetGain_ << 13;
    if (wanted < releaseState)
        releaseState += (wanted - releaseState) >> releaseShiftFast_;
    else
        releaseState += std::max((wanted - releaseState) >> releaseShiftSlow_, 1);
    releaseTarget = std::max(std::min(targetGain_, releaseState >> 13), gainFloor);
    return releaseTarget;
}

void CNewNatl::RunLimiter(const int32_t* audio, const int32_t* detector, int32_t* output, int count) {
    const int32_t threshold = bypass_ ? INT32_MAX : useAltThreshold_ ? altThreshold_ : threshold_;
    std::array<int32_t, kChunk> gains;
    for (int i = 0; i < count; ++i) {
        bool changed = ExpireSlots();
        const int32_t gain = smoother_.Smooth(GetReleasedTarget());
        minimumGain = std::min(minimumGain, gain);
        gainMeter += ((gain << 7) - gainMeter) >> 8;
        gains[static_cast<size_t>(i)] = gain;

        const int32_t peak = detector[i] == INT32_MIN ? INT32_MAX : std::abs(detector[i]);
        if (peak > threshold) {
            HoldPeak(peak);
            changed = true;
        }
        if (!changed) continue;
        const int32_t largest =
            std::max_element(slots_.begin(), slots_.end(), [](const HoldSlot& a, const HoldSlot& b) {
                return a.peak < b.peak;
            })->peak;
        targetGain_ = largest > threshold ? static_cast<int32_t>((int64_t{threshold} << 17) / largest) : kUnityGain;
    }
    ApplyGainCurve(audio, gains.data(), output, count);
}

void CNewNatl::Process(const int32_t* input, int32_t* output, int count) {
    if (minimumGain < 1024) minimumGain = kUnityGain;
    for (int done = 0; done < count; done += kChunk) {
        const int length = std::min(kChunk, count - done);
        Fill(input + done, length);
        RunLimiter(line_.data(), line_.data() + lookahead_, output + done, length);
        Advance(length);
    }
}

void CNewNatl::DelayOnly(const int32_t* input, int32_t* output, int count) {
    for (int done = 0; done < count; done += kChunk) {
        const int length = std::min(kChunk, count - done);
        Fill(input + done, length);
        std::copy_n(line_.data(), length, output + done);
        Advance(length);
    }
}

void CNewNatl::Fill(const int32_t* input, int count) {
    std::copy_n(input, count, line_.data() + delay_);
}

void CNewNatl::Advance(int count) {
    std::copy_n(line_.data() + count, delay_, line_.data());
}
