#include "glisseo/core/CoreSwitch.h"

#include <algorithm>
#include <utility>

#include "glisseo/dynamics/TwoBandLimiter.h"
#include "glisseo/mixing/SeamlessMgr.h"

namespace {

constexpr int kFadeBits = 15, kFadeSamples = 1 << kFadeBits;

}  // namespace

CCoreSwitch::CCoreSwitch(GlisseoCoreInit init, const GlisseoCoreFormat& format, const CoreSwitchOptions& options,
                         PostCrossfade postCrossfade)
    : options_(options),
      postCrossfade_(std::move(postCrossfade)),
      idleOutput_(options.twoCores ? init.channels : 0, init.maxBlock) {
    for (int index = 0; index < (options.twoCores ? 2 : 1); ++index) {
        init.coreName = static_cast<char>('A' + index);
        auto core = std::make_unique<CGlisseoCore>(init);
        if (options.twoCores && options.postFadeLimiter) {
            core->GetTwoBandLimiter().SetFinalLimiter(false);
            core->GetTwoBandLimiter().SetMetersOff(true);
            core->SetNoOutputMeters(true);
        }
        core->SetFormat(format);
        cores_.push_back(std::move(core));
    }
}

void CCoreSwitch::ApplySettings(const GlisseoSettings& settings, const GlisseoMode& mode, bool atOnce) {
    const std::lock_guard lock(mutex_);
    if (!options_.twoCores || (atOnce && state_ == kSteady)) {
        pending_.reset();
        GetActive().ApplySettings(settings, mode);
    } else {
        pending_ = {settings, mode};
    }
}

void CCoreSwitch::RequestSwitch() {
    const std::lock_guard lock(mutex_);
    needsSwitch_ = true;
}

void CCoreSwitch::OnTick() {
    const std::lock_guard lock(mutex_);
    if (!pending_ || state_ != kSteady) return;
    CGlisseoCore& active = GetActive();
    const bool switches = std::exchange(needsSwitch_, false) ||
                          pending_->settings.numBands != active.GetSettings().numBands ||
                          (options_.bypassThroughSwitch && pending_->mode.bypass != active.GetMode().bypass);
    (switches ? GetOther(active_) : active).ApplySettings(pending_->settings, pending_->mode);
    pending_.reset();
    if (switches) state_ = kRequested;
}

int CCoreSwitch::GetLatency(int samples) const {
    const bool limitsAfterFade = options_.twoCores && options_.postFadeLimiter;
    return GetActive().GetLatency(samples) + (limitsAfterFade ? CTwoBandLimiter::kLookahead : 0);
}

void CCoreSwitch::Process(const int32_t* const* in, int32_t* const* out, int samples) {
    if (!options_.twoCores) return GetActive().Process(in, out, samples);
    if (state_ == kRequested) BeginSwitch();
    ForEachPiece(in, out, GetActive().GetChannelCount(), samples, GetActive().GetInit().maxBlock,
                 [this](auto inPiece, auto outPiece, int length) { ProcessBlock(inPiece, outPiece, length); });
}

void CCoreSwitch::BeginSwitch() {
    if (options_.seamlessManager && !CSeamlessMgr::Grant(*options_.seamlessManager)) return;
    CGlisseoCore& idle = GetOther(active_);
    idle.Reset();
    idle.CopyGainStates(GetActive());
    switchSamples_ = fadePosition_ = 0;
    state_ = kSwitching;
}

void CCoreSwitch::ProcessBlock(const int32_t* const* in, int32_t* const* out, int samples) {
    const bool switching = state_ == kSwitching;
    if (switching) RunIdleCore(in, samples);
    GetActive().Process(in, out, samples);
    if (switching && switchSamples_ >= GetActive().GetFormat().sampleRate / 2) Crossfade(out, samples);
    if (options_.postFadeLimiter) LimitAfterFade(out, samples, switching);
}

void CCoreSwitch::RunIdleCore(const int32_t* const* in, int samples) {
    GetOther(active_).Process(in, idleOutput_.Get(), samples);
    switchSamples_ += samples;
    if (switchSamples_ >= cores_.front()->GetStageLatency() + samples * (meterDelayBlocks_ + 1)) metered_ = 1 - active_;
}

void CCoreSwitch::Crossfade(int32_t* const* out, int samples) {
    for (int c = 0; c < GetActive().GetChannelCount(); ++c) {
        for (int i = 0; i < samples; ++i) {
            const int64_t weight = std::min(fadePosition_ + i, kFadeSamples);
            out[c][i] = static_cast<int32_t>((out[c][i] * (kFadeSamples - weight) >> kFadeBits) +
                                             (idleOutput_[c][i] * weight >> kFadeBits));
        }
    }
    fadePosition_ += samples;
    if (fadePosition_ < kFadeSamples) return;
    GetActive().AwaitEvents();  // or those of both cores would count as the active one's
    metered_ = active_ = 1 - active_;
    if (options_.seamlessManager) CSeamlessMgr::Release(*options_.seamlessManager);
    state_ = kSteady;
}

// The limiter is always core A's; core B's only mirrors it for the meters.
void CCoreSwitch::LimitAfterFade(int32_t* const* out, int samples, bool bothRan) {
    constexpr int kMeterReader = 7;
    if (postCrossfade_) postCrossfade_(out, samples);
    const int channels = GetActive().GetChannelCount();
    CTwoBandLimiter& limiter = cores_.front()->GetTwoBandLimiter();
    limiter.ApplyFinalLimiters(out, out, channels, samples);
    cores_.back()->GetTwoBandLimiter().CopyFinalState(limiter);

    for (const auto& core : cores_) {
        core->GetTwoBandLimiter().UpdateMeters(channels);
        if (core.get() != &GetActive() && !bothRan) continue;
        core->MeasureOutputPeaks(out, samples);
        core->CollectMeters(samples);
    }
    glisseoMeterDataTag newest{};
    GetActive().ReadMeters(newest, 1, kMeterReader);
    limiter.SetFinalLimiterBypass(newest.bypassed);
}
