#include "glisseo/loudness/Itu1770Channel.h"

#include <algorithm>

#include "platform/signal/TargetClones.h"

namespace {

constexpr int kHoldWindows = 4;
constexpr int kDecayStep = 64;                 // samples
constexpr int kShortestSlotsPerSecond = 1000;  // bounds the memory of the windows
constexpr platform::TickMs kOverMemoryMs = 10000;
constexpr uint64_t kSilentBlock = 3800;  // energy that windows since the reset ignore

CORVEX_TARGET_CLONES int32_t FindPeak(const int32_t* samples, int count) {
    int32_t low = 0, high = 0;
    for (int i = 0; i < count; ++i) {
        low = std::min(low, samples[i]);
        high = std::max(high, samples[i]);
    }
    return std::max(high, low == INT32_MIN ? INT32_MAX : -low);
}

int32_t Saturated(int64_t value) {
    return static_cast<int32_t>(std::min<int64_t>(value, INT32_MAX));
}

int GetWindowSlots(const Itu1770Settings& settings, size_t window, int slotLength) {
    const double samples = settings.sampleRate * 0.001 * std::max(0, settings.windowMs[window]);
    return static_cast<int>(samples / slotLength);
}

}  // namespace

void CLoudnessPeakHolds::Init(const Itu1770Settings& settings) {
    decay_ = settings.peakDecay;
    for (size_t i = 0; i < windows_.size(); ++i) windows_[i].Init(kHoldWindows, settings.peakHoldLength[i]);
    ClearValues();
}

void CLoudnessPeakHolds::Update(int32_t peak, int samples) {
    const int steps = (sinceStep_ + samples) / kDecayStep;
    sinceStep_ = (sinceStep_ + samples) % kDecayStep;
    for (size_t i = 0; i < windows_.size(); ++i) {
        windows_[i].Update(peak, samples);
        int64_t value = values_[i];
        for (int k = steps; k > 0 && value > 0; --k) value = value * decay_[i] >> 14;
        values_[i] = std::max(static_cast<int32_t>(value), windows_[i].max);
    }
}

void CLoudnessPeakHolds::ResetWindows() {
    for (CPeakHoldWindows& window : windows_) window.Reset();
}

CItu1770_Channel::CItu1770_Channel(const Itu1770Settings& settings, const LoudnessRunFlags& runFlags)
    : settings_(settings), runFlags_(runFlags), inputShift_(settings.samples24 ? 0 : 8), overs_(settings) {
    weighting_.SetSampleRate(settings.sampleRate);
    if (settings.truePeak) truePeak_.Init(settings.oversampling, settings.interpolationOrder);
    holds_.Init(settings);
    SizeWindows(1);  // takes all the memory that they will ever need
    slotLength_ = 0;
}

// Within what the constructor has taken, so an audio thread may do it.
void CItu1770_Channel::SizeWindows(int count) {
    const int shortest = std::max(1, settings_.sampleRate / kShortestSlotsPerSecond);
    slotLength_ = (shortest + count - 1) / count * count;
    for (size_t i = 0; i < windows_.size(); ++i) windows_[i].SetLength(GetWindowSlots(settings_, i, slotLength_), 0);
}

void CItu1770_Channel::Reset() {
    for (CAverager& window : windows_) window.Reset();
    sums_.fill({});
    slotLength_ = slotFill_ = 0;
    slotEnergy_ = 0;
    holds_.ResetWindows();
    if (settings_.truePeak) truePeak_.Reset();
}

int32_t CItu1770_Channel::Process(const int32_t* samples, int count, platform::TickMs now) {
    const uint64_t energy = weighting_.MeasureEnergy(samples, count, inputShift_, settings_.levelShift);
    const int32_t samplePeak = Saturated(int64_t{FindPeak(samples, count)} << inputShift_);
    const bool isOver = FindOver(samples, count, samplePeak);
    FeedWindows(energy, count);

    if (isOver)
        overTime = now;
    else if (now - overTime > kOverMemoryMs)
        overTime = 0;

    const int32_t truePeak = settings_.truePeak ? truePeak_.Measure(samples, count, inputShift_) : 0;
    holds_.Update(settings_.truePeak ? truePeak : std::max(0, samplePeak - 1), count);
    return settings_.truePeak ? truePeak : samplePeak;
}

bool CItu1770_Channel::FindOver(const int32_t* samples, int count, int32_t peak) {
    const bool isPossible = peak > int64_t{settings_.overThreshold} << 8 && settings_.overCount > 0 && !noOver;
    if (isPossible) return overs_.Find(samples, count);
    overs_.Reset();
    return false;
}

void CItu1770_Channel::FeedWindows(uint64_t energy, int count) {
    if (settings_.minimumBlockEnergy >= 0 && energy < static_cast<uint64_t>(settings_.minimumBlockEnergy)) return;

    if (energy > kSilentBlock) {
        for (size_t i = 0; i < sums_.size(); ++i) {
            if (settings_.windowMs[i] != Itu1770Settings::kSinceReset || !runFlags_[i]) continue;
            sums_[i].energy += energy;
            sums_[i].samples += count;
        }
    }

    if (slotLength_ == 0) SizeWindows(count);
    const double mean = 4.0 / count * static_cast<double>(energy);
    if (slotFill_ == 0 && count == slotLength_) return FinishSlot(static_cast<int64_t>(mean));
    while (count > 0) {
        const int piece = std::min(count, slotLength_ - slotFill_);
        slotEnergy_ += mean * piece;
        slotFill_ += piece;
        count -= piece;
        if (slotFill_ < slotLength_) break;
        FinishSlot(static_cast<int64_t>(slotEnergy_ / slotLength_));
        slotEnergy_ = slotFill_ = 0;
    }
}

void CItu1770_Channel::FinishSlot(int64_t meanEnergy) {
    for (size_t i = 0; i < windows_.size(); ++i)
        if (settings_.windowMs[i] > 0 && runFlags_[i]) windows_[i].Add(Saturated(meanEnergy));
}

int64_t CItu1770_Channel::GetMeanEnergy(size_t window) const {
    if (settings_.windowMs[window] != Itu1770Settings::kSinceReset) return windows_[window].GetAverage();
    const Sum& sum = sums_[window];
    return sum.samples < 16 ? 0 : static_cast<int64_t>(sum.energy / static_cast<uint64_t>(sum.samples >> 2));
}
