#include "corvex/composite/MpxPowerLimiter.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "corvex/composite/OutputRing.h"

namespace {

constexpr double kZeroDbr = (19.0 / 75) * (19.0 / 75) / 2;  // as a mean square
constexpr double kLeastPower = 1e-9;
constexpr double kPausePower = kZeroDbr / 100;

// The bucket, in units of the limit. Steady programme settles at the drain, 0.5 dB below it.
constexpr double kDrain = 0.89;
constexpr double kDepthSeconds = 60 * (1.02 - kDrain);
constexpr double kBrakeFromSeconds = 0.3 * kDepthSeconds;

// The level rises by at most 0.3 dB a second and falls by at most 1.5; switched off, it lets go at 2.
constexpr double kLevelSeconds = 15, kLargestExcess = 5, kLetGoPerSecond = 0.46;
constexpr double kLeastGain = 1e-5;

// The composite of a slice is waited for this long even when it is there, so that timing has no say in the result.
constexpr int kMeasuringSlices = 4;
constexpr int kRampShift = 8;

// A pre-emphasis of 75 us as a first difference, and the programme's sample that modulates fully.
constexpr float kEmphasis = 3, kFullScaleSample = 1 << 23;

double Leak(double fill, double power, double seconds) {
    return std::clamp(fill + (power - kDrain) * seconds, 0.0, kDepthSeconds);
}

}  // namespace

void CMpxPowerLimiter::Init(int sampleRate, int generatorDelayFrames) {
    sliceFrames_ = sampleRate / kSlicesPerSecond;
    samplesToSkip_ = generatorDelayFrames * COutputRing::kCompositeFactor;
    volume_.SetRampShift(kRampShift);
    volume_.SetHighPrecision(true);
}

// --- Processing thread ---

void CMpxPowerLimiter::Process(int32_t* const* programme, int frames, const Settings& settings) {
    for (int done = 0; done < frames;) {
        const int count = std::min(frames - done, sliceFrames_ - currentFrames_);
        int32_t* const piece[] = {programme[0] + done, programme[1] + done};
        ProcessPiece(piece, count, settings);
        done += count;
    }
}

// A piece lies within one slice.
void CMpxPowerLimiter::ProcessPiece(int32_t* const* programme, int frames, const Settings& settings) {
    const double limit = kZeroDbr * std::pow(10, settings.limitDbr / 10);
    const double share = static_cast<double>(frames) / sliceFrames_;
    OpenSlice& slice = open_[currentSlice_ % kMostOpenSlices];
    if (settings.isOn) {
        const double room = (kDepthSeconds - ProjectFill(limit)) / (kDepthSeconds - kBrakeFromSeconds);
        brake_ = std::clamp(room * room, kLeastGain, 1.0);
        const double power = EstimatePower(programme, frames);
        slice.estimate += std::min(power * level_ * brake_, 1.0) * share;
        slice.brake = brake_;
        slice.isPause = slice.isPause && power < kPausePower;
    } else {
        level_ = std::min(level_ * brake_ * std::exp(kLetGoPerSecond * share / kSlicesPerSecond), 1.0);
        brake_ = 1;
        fill_ = 0;
    }
    volume_.SetGainLinear(static_cast<float>(std::sqrt(level_ * brake_)));
    volume_.Process(programme, 2, frames);

    currentFrames_ += frames;
    if (currentFrames_ < sliceFrames_) return;
    currentFrames_ = 0;
    ++currentSlice_;
    CloseSlices(limit);
    open_[currentSlice_ % kMostOpenSlices] = {};
}

// Mean square of the composite if nothing were clipped or filtered away, so it errs on the safe side.
double CMpxPowerLimiter::EstimatePower(const int32_t* const* programme, int frames) {
    const auto emphasise = [this, programme](int channel, int i) {
        const float sample = static_cast<float>(programme[channel][i]) / kFullScaleSample;
        return sample + kEmphasis * (sample - std::exchange(lastSamples_[channel], sample));
    };
    float sum = 0;
    for (int i = 0; i < frames; ++i) {
        const float left = emphasise(0, i), right = emphasise(1, i);
        const float middle = (left + right) / 2, side = (left - right) / 2;
        sum += middle * middle + side * side / 2;
    }
    return sum / static_cast<float>(frames);
}

// Slices of a generator that stands still are closed with their estimates.
void CMpxPowerLimiter::CloseSlices(double limit) {
    constexpr double kSeconds = 1.0 / kSlicesPerSecond;
    for (; currentSlice_ - closedSlices_ > kMeasuringSlices; ++closedSlices_) {
        const bool isMeasured = closedSlices_ < measuredSlices_;
        if (!isMeasured && currentSlice_ - closedSlices_ < kMostOpenSlices) return;
        const OpenSlice& slice = open_[closedSlices_ % kMostOpenSlices];
        const double power = (isMeasured ? measured_[closedSlices_ % kSlicesPerMinute].load() : slice.estimate) / limit;
        fill_ = Leak(fill_, power, kSeconds);
        if (slice.isPause) continue;
        const double excess = std::min(power / slice.brake / kDrain - 1, kLargestExcess);
        level_ = std::clamp(level_ * std::exp(-excess * kSeconds / kLevelSeconds), kLeastGain, 1.0);
    }
}

// The bucket as it will be when the open slices have been measured.
double CMpxPowerLimiter::ProjectFill(double limit) const {
    constexpr double kSeconds = 1.0 / kSlicesPerSecond;
    double fill = fill_;
    for (int64_t i = closedSlices_; i < currentSlice_; ++i) {
        fill = Leak(fill, open_[i % kMostOpenSlices].estimate / limit, kSeconds);
    }
    if (currentFrames_ == 0) return fill;
    const double share = static_cast<double>(currentFrames_) / sliceFrames_;
    return Leak(fill, open_[currentSlice_ % kMostOpenSlices].estimate / share / limit, share * kSeconds);
}

// --- The measurement ---

void CMpxPowerLimiter::AddComposite(const std::complex<float>* composite, int samples) {
    const int sliceSamples = sliceFrames_ * COutputRing::kCompositeFactor;
    int done = std::min(samples, samplesToSkip_);
    samplesToSkip_ -= done;
    while (done < samples) {
        const int count = std::min(samples - done, sliceSamples - summedSamples_);
        for (int i = done; i < done + count; ++i) sumOfSquares_ += composite[i].real() * composite[i].real();
        done += count;
        summedSamples_ += count;
        if (summedSamples_ < sliceSamples) return;
        const double power = std::isfinite(sumOfSquares_) ? sumOfSquares_ / sliceSamples : 1;
        measured_[measuredSlices_ % kSlicesPerMinute] = static_cast<float>(power);
        ++measuredSlices_;
        sumOfSquares_ = 0;
        summedSamples_ = 0;
    }
}

double CMpxPowerLimiter::GetPowerDbr() const {
    const auto slices = std::clamp<int64_t>(measuredSlices_, 1, kSlicesPerMinute);
    double sum = 0;
    for (const std::atomic<float>& power : measured_) sum += power;
    return 10 * std::log10(std::max(sum / static_cast<double>(slices), kLeastPower) / kZeroDbr);
}
