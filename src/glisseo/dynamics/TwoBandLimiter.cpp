#include "glisseo/dynamics/TwoBandLimiter.h"

#include <algorithm>
#include <utility>

#include "glisseo/detectors/GetPeak.h"
#include "glisseo/math/SampleConversion.h"
#include "glisseo/mixing/ChannelRows.h"

namespace {

constexpr int kLongestChunk = 128;  // samples; the thresholds follow the drive from chunk to chunk
constexpr int kSegments = 5;        // the drive moves so often in a chunk
constexpr float kPartThreshold = 28000;
constexpr double kLowShare = 0.8;  // of the drive

}  // namespace

CTwoBandLimiterChannel::CTwoBandLimiterChannel(int maximumBlock) : sums_(maximumBlock) {
    constexpr int kLookahead = CTwoBandLimiter::kLookahead;
    for (CNewNatl* limiter : {&low_, &high_, &sum_}) {
        limiter->ConfigureExplicit(kLookahead, kLookahead, CTwoBandLimiter::kCeiling, 1, 1, 1, 1);
        limiter->SetReleaseShifts(6, 8);
    }
    SetCeiling(CTwoBandLimiter::kCeiling);
}

void CTwoBandLimiterChannel::SetCeiling(int32_t ceiling) {
    scale_ = static_cast<float>(ceiling) / CTwoBandLimiter::kCeiling;
    high_.SetThreshold(TruncateToInt32(scale_ * kPartThreshold));
    sum_.SetThreshold(ceiling);
}

void CTwoBandLimiterChannel::LimitParts(const int32_t* low, const int32_t* high, int offset, int count) {
    int32_t* const sums = sums_.data() + offset;
    std::array<int32_t, kLongestChunk> limitedHigh;
    low_.SetThreshold(TruncateToInt32(GetDrive() * kLowShare * scale_));
    low_.Process(low + offset, sums, count);
    high_.Process(high + offset, limitedHigh.data(), count);
    AddSamples(sums, limitedHigh.data(), sums, count);
    AdaptDrive(sums, count);
}

// Down by a quarter of the distance, up by a sixteenth.
void CTwoBandLimiterChannel::AdaptDrive(const int32_t* sums, int count) {
    const float ceiling = scale_ * CTwoBandLimiter::kCeiling;
    CGetPeak peak;
    for (int segment = 0; segment < kSegments; ++segment) {
        const int begin = segment * count / kSegments, end = (segment + 1) * count / kSegments;
        peak.Measure(sums + begin, end - begin);
        const float wanted = ceiling / std::max(ceiling, static_cast<float>(peak.lastPeak)) * 0x1p30f;
        const auto state = static_cast<float>(driveState_);
        driveState_ = TruncateToInt32(state + (wanted - state) * (state < wanted ? 0.0625f : 0.25f));
    }
}

void CTwoBandLimiterChannel::UpdateMeters() {
    const int32_t low = std::exchange(low_.minimumGain, kUnityGain);
    const int32_t high = std::exchange(high_.minimumGain, kUnityGain);
    const int32_t sum = std::exchange(sum_.minimumGain, kUnityGain);
    minima.low = std::min(minima.low, low);
    minima.high = std::min(minima.high, high);
    minima.sum = std::min(minima.sum, sum);
    minima.overall = std::min(minima.overall, (sum >> 4) * (std::min(low, high) >> 4) >> 9);
}

void CTwoBandLimiter::Init(int maximumBlock, int channels, CTwoBandLimiterCallback* callback) {
    callback_ = callback;
    channels_.assign(channels, CTwoBandLimiterChannel(maximumBlock));
    sums_.clear();
    for (CTwoBandLimiterChannel& channel : channels_) sums_.push_back(channel.sums_.data());
    bypassDelay_.SetSizeAndDelay(kLookahead, channels);
}

void CTwoBandLimiter::SetCeiling(int32_t ceiling) {
    for (CTwoBandLimiterChannel& channel : channels_) channel.SetCeiling(ceiling);
}

int CTwoBandLimiter::GetLatency(bool bypassForm) const {
    return finalLimiter_ && !bypassForm ? 2 * kLookahead : kLookahead;
}

void CTwoBandLimiter::Process(int32_t* const* low, int32_t* const* high, int32_t* const* out, int channels, int count) {
    const bool formChanged = std::exchange(bypassForm_, !low) != !low;
    if (std::exchange(resetRequested_, false) || formChanged) ResetLimiters();

    if (!bypassForm_) {
        const int chunks = (count + kLongestChunk - 1) / kLongestChunk;
        for (int chunk = 0; chunk < chunks; ++chunk) {
            const int begin = chunk * count / chunks, end = (chunk + 1) * count / chunks;
            for (int c = 0; c < channels; ++c) channels_[c].LimitParts(low[c], high[c], begin, end - begin);
        }
    }
    int32_t* const* const sums = bypassForm_ ? high : sums_.data();
    if (callback_) callback_->OnTwoBandSum(*this, sums, channels, count);

    if (finalLimiter_)
        for (int c = 0; c < channels; ++c) channels_[c].sum_.Process(sums[c], out[c], count);
    else if (bypassForm_)
        bypassDelay_.ProcessChannels(sums, out, channels, count);
    else
        CopyRows(sums, out, channels, count);
    if (!metersOff_) UpdateMeters(channels);
}

void CTwoBandLimiter::ApplyFinalLimiters(const int32_t* const* in, int32_t* const* out, int channels, int count) {
    if (finalLimiter_) return;
    for (int c = 0; c < channels; ++c) channels_[c].sum_.Process(in[c], out[c], count);
}

void CTwoBandLimiter::SetFinalLimiterBypass(bool on) {
    for (CTwoBandLimiterChannel& channel : channels_) channel.sum_.SetBypass(on);
}

void CTwoBandLimiter::CopyFinalState(const CTwoBandLimiter& source) {
    for (size_t c = 0; c < std::min(channels_.size(), source.channels_.size()); ++c) {
        const CNewNatl& from = source.channels_[c].sum_;
        CNewNatl& to = channels_[c].sum_;
        to.minimumGain = from.minimumGain;
        to.gainMeter = from.gainMeter;
        to.releaseTarget = from.releaseTarget;
    }
}

void CTwoBandLimiter::UpdateMeters(int channels) {
    for (int c = 0; c < channels; ++c) channels_[c].UpdateMeters();
}

void CTwoBandLimiter::ResetLimiters() {
    for (CTwoBandLimiterChannel& channel : channels_)
        for (CNewNatl* limiter : {&channel.low_, &channel.high_, &channel.sum_}) limiter->ClearHistory();
    bypassDelay_.SetResetFlag();
}

CTwoBandLimiterChannel* CTwoBandLimiter::GetChannel(int index) {
    return index >= 0 && index < std::ssize(channels_) ? &channels_[index] : nullptr;
}
