#include "nfguipages/audio/listening/PlainMonitorLevel.h"

#include <algorithm>
#include <utility>

namespace nfgui {
namespace {

constexpr int kLookaheadFrames = 25;
constexpr int32_t kCeiling = 32700 * 256;
constexpr int kFastReleaseShift = 6, kSlowReleaseShift = 8;

}  // namespace

void CPlainMonitorLevel::Init(bool hasVolume, bool hasLimiters) {
    if (hasVolume) {
        volume_.emplace().SetDither(CDitheredVolumeControl::Dither::Random);
        volume_->SetHighPrecision(true);
    }
    limiters_.resize(hasLimiters ? kMostChannels : 0);
    Clear();
}

void CPlainMonitorLevel::Clear() {
    for (CNewNatl& limiter : limiters_) {
        limiter.ConfigureExplicit(kLookaheadFrames, kLookaheadFrames, kCeiling, 1, 1, 1, 1);
        limiter.SetReleaseShifts(kFastReleaseShift, kSlowReleaseShift);
    }
    TakeReductions();
}

void CPlainMonitorLevel::SetVolumeDb(float db) {
    if (volume_) volume_->SetGainDb(db);
}

CPlainMonitorLevel::Reductions CPlainMonitorLevel::TakeReductions() {
    Reductions bytes;
    for (size_t c = 0; c < bytes.size(); ++c) bytes[c] = static_cast<uint8_t>(reductions_[c].exchange(0) >> 8);
    return bytes;
}

void CPlainMonitorLevel::Process(int32_t* const* rows, int channels, int frames) {
    if (volume_) volume_->Process(rows, channels, frames);
    for (size_t c = 0; c < std::min(limiters_.size(), static_cast<size_t>(channels)); ++c) {
        limiters_[c].Process(rows[c], rows[c], frames);
        const auto reduction = static_cast<uint16_t>(
            CCommonCoreFunctions::GainToAttenWord(std::exchange(limiters_[c].minimumGain, kUnityGain)));
        reductions_[c] = std::max(reductions_[c].load(), reduction);
    }
}

}  // namespace nfgui
