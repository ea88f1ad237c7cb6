#include "glisseo/dynamics/NewNatl.h"

#include <algorithm>
#include <cstdlib>

#include "glisseo/dynamics/GainCurve.h"
#include "platform/signal/TargetClones.h"

void CNatlFilter::Set(const std::array<uint8_t, 4>& shifts, bool fourStages) {
    for (size_t i = 0; i < shifts_.size(); ++i) shifts_[i] = shifts[i % shifts.size()];
    fourStages_ = fourStages;
}

namespace {

template <size_t kStages>
[[gnu::always_inline]] inline void SmoothStages(std::array<int32_t, 8>& stages, const std::array<uint8_t, 8>& shifts,
                                                int32_t* gains, int count) {
    std::array<int32_t, kStages> state;
    std::copy_n(stages.begin(), kStages, state.begin());
    const std::array<uint8_t, 8> shift = shifts;
    for (int i = 0; i < count; ++i) {
        int32_t gain = gains[i];
        for (size_t k = 0; k < kStages; ++k) gain = state[k] += (gain - state[k]) >> shift[k];
        gains[i] = gain;
    }
    std::copy_n(state.begin(), kStages, stages.begin());
}

CORVEX_TARGET_CLONES void SmoothAll(std::array<int32_t, 8>& stages, const std::array<uint8_t, 8>& shifts,
                                    bool fourStages, int32_t* gains, int count) {
    if (fourStages)
        SmoothStages<4>(stages, shifts, gains, count);
    else
        SmoothStages<8>(stages, shifts, gains, count);
}

CORVEX_TARGET_CLONES bool IsWithin(const int32_t* samples, int32_t limit, int count) {
    int32_t low = 0, high = 0;
    for (int i = 0; i < count; ++i) {
        low = std::min(low, samples[i]);
        high = std::max(high, samples[i]);
    }
    return high <= limit && low >= -limit;
}

int32_t Magnitude(int32_t sample) {
    return sample == INT32_MIN ? INT32_MAX : std::abs(sample);
}

}  // namespace

void CNatlFilter::Smooth(int32_t* gains, int count) {
    SmoothAll(stages_, shifts_, fourStages_, gains, count);
}

bool CNatlFilter::IsSettled(int32_t gain) const {
    for (size_t k = 0; k < (fourStages_ ? 4 : 8); gain = stages_[k++]) {
        if ((gain - stages_[k]) >> shifts_[k] != 0) return false;
    }
    return true;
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
    held_ = {};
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

void CNewNatl::HeldPeaks::Add(int32_t peak, int32_t duration) {
    auto slot = std::find_if(peaks.begin(), peaks.end(), [peak](int32_t each) { return each < peak; });
    if (slot == peaks.end()) slot = std::min_element(peaks.begin(), peaks.end());
    *slot = std::max(*slot, peak);
    ends[static_cast<size_t>(slot - peaks.begin())] = now + static_cast<uint32_t>(std::max(duration, 1));
    Expire();
}

void CNewNatl::HeldPeaks::Expire() {
    uint32_t soonest = UINT32_MAX;
    for (size_t i = 0; i < peaks.size(); ++i) {
        if (ends[i] == now) peaks[i] = 0;
        if (peaks[i] != 0) soonest = std::min(soonest, ends[i] - now);
    }
    nextEnd = now + soonest;
}

int32_t CNewNatl::HeldPeaks::GetLargest() const {
    return std::max({peaks[0], peaks[1], peaks[2], peaks[3]});
}

// The gain that each sample asks for after the peaks before it.
void CNewNatl::FindTargets(const int32_t* detector, int32_t* targets, int count) {
    const int32_t threshold = GetThreshold(), holdCount = lookahead_ + (lookahead_ >> 2);
    HeldPeaks held = held_;
    int32_t target = targetGain_;
    for (int i = 0; i < count; ++i) {
        targets[i] = target;
        bool changed = ++held.now == held.nextEnd;
        if (changed) held.Expire();
        const int32_t peak = Magnitude(detector[i]);
        if (peak > threshold) {
            held.Add(peak, holdCount);
            changed = true;
        }
        if (!changed) continue;
        const int32_t largest = held.GetLargest();
        target = largest > threshold ? static_cast<int32_t>((int64_t{threshold} << 17) / largest) : kUnityGain;
    }
    held_ = held;
    targetGain_ = target;
}

// Down fast and up slowly.
void CNewNatl::FilterRelease(int32_t* targets, int count) {
    const int fast = releaseShiftFast_, slow = releaseShiftSlow_;
    int32_t state = releaseState;
    for (int i = 0; i < count; ++i) {
        const int32_t wanted = targets[i] << 13;
        state += wanted < state ? (wanted - state) >> fast : std::max((wanted - state) >> slow, 1);
        targets[i] = std::max(std::min(targets[i], state >> 13), gainFloor);
    }
    releaseState = state;
    releaseTarget = targets[count - 1];
}

void CNewNatl::RunLimiter(const int32_t* audio, const int32_t* detector, int32_t* output, int count) {
    std::array<int32_t, kChunk> gains;
    if (IsAtRest(detector, count)) {
        held_.now += static_cast<uint32_t>(count);
        if (releaseShiftFast_ != 0) releaseState ^= count & 1;
        std::fill_n(gains.begin(), count, smoother_.GetGain());
        minimumGain = std::min(minimumGain, smoother_.GetGain());
    } else {
        MoveGains(detector, gains.data(), count);
    }
    ApplyGainCurve(audio, gains.data(), output, count);
}

// Most limiters have nothing to do most of the time. MoveGains would then leave all as it is, but for the release: at
// its end it swings by 1 with every sample.
bool CNewNatl::IsAtRest(const int32_t* detector, int count) const {
    const bool isReleased = releaseShiftFast_ == 0 || releaseState >> 1 == kUnityGain << 12;
    const int32_t meterRest = (smoother_.GetGain() << 7) - gainMeter;
    return targetGain_ == kUnityGain && held_.GetLargest() == 0 && isReleased && gainFloor <= kUnityGain &&
           smoother_.IsSettled(kUnityGain) && meterRest >> 8 == 0 && IsWithin(detector, GetThreshold(), count);
}

void CNewNatl::MoveGains(const int32_t* detector, int32_t* gains, int count) {
    FindTargets(detector, gains, count);
    if (releaseShiftFast_ != 0)
        FilterRelease(gains, count);
    else
        for (int i = 0; i < count; ++i) gains[i] = std::max(gains[i], gainFloor);
    smoother_.Smooth(gains, count);
    int32_t lowest = minimumGain, meter = gainMeter;
    for (int i = 0; i < count; ++i) {
        lowest = std::min(lowest, gains[i]);
        meter += ((gains[i] << 7) - meter) >> 8;
    }
    minimumGain = lowest;
    gainMeter = meter;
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
