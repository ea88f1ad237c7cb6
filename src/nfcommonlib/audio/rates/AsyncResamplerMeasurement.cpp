#include "nfcommonlib/audio/rates/AsyncResamplerMeasurement.h"

#include <algorithm>
#include <cstdlib>

namespace {

constexpr int kSlowWindows = 64;
constexpr int kFastWindows = 8;
constexpr int64_t kJitterSettleUs = 150000;
constexpr int kBlocksBeforeLog = 16;
constexpr int kMostBlocksPerSecond = 6000;
constexpr double kUnknownHz = 0.1;  // estimates below are no estimates

// Rates are averaged as periods of one sample.
int ToPeriodPs(double rateHz) {
    return rateHz < 100.0 ? 0 : static_cast<int>(std::min(1e12 / rateHz, 2147483647.0));
}

}  // namespace

void CAsyncResampler_Measurement::Window::Restart() {
    counted = countedAtStart = phase;
    startUs = 0;
}

std::optional<int> CAsyncResampler_Measurement::Window::Step(int samples, int64_t timestampUs) {
    counted += samples;
    if (counted < length || timestampUs == startUs) return std::nullopt;
    std::optional<int> period;
    if (startUs != 0) period = ToPeriodPs((counted - countedAtStart) * 1e6 / (timestampUs - startUs));
    startUs = timestampUs;
    counted = countedAtStart = counted % length;
    return period;
}

std::vector<CAsyncResampler_Measurement::Window> CAsyncResampler_Measurement::MakeWindows(int count, int length) {
    std::vector<Window> windows(count);
    for (int i = 0; i < count; ++i) {
        windows[i].length = std::max(length, 1);
        windows[i].phase = static_cast<int>(int64_t{i} * length / count);
        windows[i].Restart();
    }
    return windows;
}

CAsyncResampler_Measurement::CAsyncResampler_Measurement() {
    slowPeriods_.SetLength(2048, 10);
    smoothedPeriods_.SetLength(128, 0);
    fastPeriods_.SetLength(128, 2);
    checkPeriods_.SetLength(32, 2);
    intervalRatios_.SetLength(kMostBlocksPerSecond, 0);  // keeps its memory, so that no block allocates
}

void CAsyncResampler_Measurement::Configure(int windowBase, bool checkRate, double nominalRate, double tolerance) {
    CGrabSimpleCritSec grab(&mutex_, "Configure");
    checkRate_ = checkRate;
    nominalRate_ = nominalRate;
    tolerance_ = tolerance;
    slowWindows_ = MakeWindows(kSlowWindows, 4 * windowBase);
    fastWindows_ = MakeWindows(kFastWindows, windowBase / 4);
    if (nominalRate != 0.0) {
        slowPeriods_.Fill(ToPeriodPs(nominalRate));
        slowRate_ = nominalRate;
    }
}

void CAsyncResampler_Measurement::Reset() {
    CGrabSimpleCritSec grab(&mutex_, "Reset");
    for (CAverager* periods : {&fastPeriods_, &checkPeriods_, &slowPeriods_, &smoothedPeriods_, &intervalRatios_}) {
        periods->Reset();
    }
    slowPeriods_.SkipNext(kSlowWindows);
    for (Window& window : slowWindows_) window.Restart();
    for (Window& window : fastWindows_) window.Restart();
    slowRate_ = 0.0;
    fastRate_ = 0.0;
    previousUs_ = 0;
    blockCount_ = 0;
    jitterSettling_ = true;
    blockLog_.fill({});
    blockLogNext_ = 0;
}

void CAsyncResampler_Measurement::AddBlock(int samples, int64_t timestampUs) {
    if (samples <= 0) return;
    {
        CGrabSimpleCritSec grab(&mutex_, "AddBlock");
        LogBlock(samples, timestampUs);
        MeasureInterval(samples, timestampUs);
        MeasureSlow(samples, timestampUs);
        MeasureFast(samples, timestampUs);
    }
    if (IAsyncResamplerObserver* observer = observer_) observer->OnBlockMeasured();
}

void CAsyncResampler_Measurement::LogBlock(int samples, int64_t timestampUs) {
    if (blockCount_ < kBlocksBeforeLog) {
        ++blockCount_;
        return;
    }
    blockLog_[blockLogNext_] = {timestampUs, samples};
    blockLogNext_ = (blockLogNext_ + 1) % kBlockLogSize;
}

// Compares the time since the last block with what it should be.
void CAsyncResampler_Measurement::MeasureInterval(int samples, int64_t timestampUs) {
    const double nominal = nominalRate_ >= 8000.0 ? nominalRate_.load() : 48000.0;
    const int blocksPerSecond = static_cast<int>(nominal) / samples;
    if (blocksPerSecond != intervalRatios_.GetLength()) {
        intervalRatios_.SetLength(blocksPerSecond, 0);
        jitterSizedUs_ = timestampUs;
        jitterSettling_ = true;
    }
    const double rate = slowRate_ < kUnknownHz ? fastRate_ : slowRate_;
    if (previousUs_ != 0 && rate > 1.0) {
        const double interval = static_cast<double>(timestampUs - previousUs_), expected = samples * 1e6 / rate;
        const bool isMeasurable = interval > 0.1 && expected > 0.1;
        const double ratio =
            isMeasurable ? std::max(interval, expected) * 1000.0 / std::min(interval, expected) : 1000.0;
        deviationPercent_ = (ratio - 1000.0) * 0.1;
        if (timestampUs - jitterSizedUs_ > kJitterSettleUs) jitterSettling_ = false;
        if (!jitterSettling_) intervalRatios_.Add(static_cast<int>(std::min(ratio, 1e9)));
    }
    previousUs_ = timestampUs;
}

void CAsyncResampler_Measurement::MeasureSlow(int samples, int64_t timestampUs) {
    for (Window& window : slowWindows_) {
        const std::optional<int> period = window.Step(samples, timestampUs);
        if (!period) continue;
        if (const int average = slowPeriods_.Add(*period)) smoothedPeriods_.Add(average);
        if (const double smoothed = smoothedPeriods_.GetAverageDouble()) slowRate_ = 1e12 / smoothed;
    }
}

void CAsyncResampler_Measurement::MeasureFast(int samples, int64_t timestampUs) {
    for (Window& window : fastWindows_) {
        const std::optional<int> period = window.Step(samples, timestampUs);
        if (!period) continue;
        if (HasRateChanged(*period)) return Reset();
        fastPeriods_.Add(*period);
        if (const double average = fastPeriods_.GetAverageDouble()) fastRate_ = 1e12 / average;
    }
}

bool CAsyncResampler_Measurement::HasRateChanged(int periodPs) {
    const double average = fastPeriods_.GetAverageDouble();
    if (slowRate_ > 4000.0 && average != 0.0 && periodPs != 0) {
        const double jump = average / periodPs;
        if (jump < 0.25 || jump > 4.0) return true;
    }
    if (!checkRate_) return false;
    checkPeriods_.Add(periodPs);
    const double newest = checkPeriods_.GetAverageDouble();
    if (newest == 0.0 || average == 0.0 || !checkPeriods_.IsFull()) return false;
    const double change = newest / average;
    if (change >= 1.0 / tolerance_ && change <= tolerance_) return false;
    rateChanged_ = true;
    return true;
}

double CAsyncResampler_Measurement::GetJitterMax() const {
    CGrabSimpleCritSec grab(&mutex_, "GetJitterMax");
    const int largest = intervalRatios_.GetMax();
    return largest == 0 ? 0.0 : (largest - 1000) * 0.1;
}

std::vector<CAsyncResampler_Measurement::Block> CAsyncResampler_Measurement::GetBlockLog() const {
    CGrabSimpleCritSec grab(&mutex_, "GetBlockLog");
    std::vector<Block> blocks;
    for (int i = 0; i < kBlockLogSize; ++i) {
        const Block& block = blockLog_[(blockLogNext_ + i) % kBlockLogSize];
        if (block.samples > 0) blocks.push_back(block);
    }
    return blocks;
}
