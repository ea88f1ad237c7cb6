#include "glisseo/core/stages/BandDynamics.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "glisseo/math/ControlCurves.h"

namespace {

constexpr int kLongestKeyDelay = 8192;  // samples: 40 ms at 192 kHz

// Samples over which a band's limiter brings its gain down, for 2 bands and more. High bands can be faster.
constexpr int kLimiterWindows[][kCoreBands] = {{96, 96},
                                               {96, 96, 36},
                                               {96, 96, 60, 36},
                                               {96, 96, 60, 60, 25},
                                               {96, 96, 60, 60, 60, 25},
                                               {96, 96, 96, 60, 60, 36, 25}};
constexpr int kExtraLowLatencyWindows[][kCoreBands] = {{48, 36},
                                                       {48, 48, 36},
                                                       {48, 48, 48, 36},
                                                       {48, 48, 48, 48, 25},
                                                       {48, 48, 48, 48, 48, 25},
                                                       {48, 48, 48, 48, 48, 36, 25}};

// An expander's gain is smoothed over 2^shift samples: low bands need longer.
constexpr int kExpanderSmoothing[][kCoreBands] = {{3, 4},          {6, 4, 3},          {7, 6, 4, 3},
                                                  {7, 6, 4, 4, 3}, {7, 6, 4, 4, 4, 3}, {7, 6, 4, 4, 4, 4, 3}};

uint8_t Position(int value) {
    return static_cast<uint8_t>(std::clamp(value, 0, 100));
}

float Ratio(int position) {
    return CCommonCoreFunctions::PercentToRatio(Position(position));
}

// A threshold so many steps of 0.18 dB above an AGC's target.
int32_t Above(int32_t target, int steps) {
    return TruncateToInt32(target * std::exp2(0.03 * steps));
}

}  // namespace

CBandDynamics::CBandDynamics(const CCoreContext& context, int band)
    : context_(context), band_(band), channels_(context.init.channels) {
    for (Channel& channel : channels_) {
        channel.expander.detectorPrescale = context.init.samples24;
        if (context.init.multibandCompressors) channel.keyDelay.SetSize(kLongestKeyDelay);
        // Makes room for the longest delay.
        channel.limiter.Configure(GetLimiterDelay(kLowLatency), 0, INT32_MAX);
    }
    // The LFE channel is loud by design and must not pull the others down.
    const uint8_t lfeShift = band < 2 ? 2 : band == 2 ? 1 : 0;
    agc_.detectorShifts[kLfeChannel] = compressor_.detectorShifts[kLfeChannel] = lfeShift;
    compressor_.belowUnityRatio = false;
}

int CBandDynamics::GetLimiterDelay(int latencyMode) {
    return latencyMode == kExtraLowLatency ? 48 : 96;
}

void CBandDynamics::Configure(int levelFactor) {
    const Targets targets = ConfigureAgc(levelFactor);
    ConfigureCompressor(targets);
    ConfigureLimiters(targets);
    ConfigureExpanders();
    if (band_ < kSoftClippedBands)
        softClipper_.SetLevel(Above(targets.music, 100 - context_.settings.mbclipThreshold[band_]));
}

CBandDynamics::Targets CBandDynamics::ConfigureAgc(int levelFactor) {
    const GlisseoSettings& settings = context_.settings;
    const int attack = settings.mbagcAtk[band_], release = settings.mbagcRel[band_];
    agc_.attack = context_.AttackToCoef(Position(attack));
    agc_.release = context_.ReleaseToCoef(Position(release));
    agc_.speechAttack = context_.AttackToCoef(Position(attack + settings.mbagcAltAtk[band_]));
    agc_.speechRelease = context_.ReleaseToCoef(Position(release + settings.mbagcAltRel[band_]));
    agc_.SetReleaseShape(settings.mbagcProgressive);
    agc_.SetRatio(Ratio(settings.mbagcRatio));
    agc_.SetBelowRatio(Ratio(settings.ratioAboveThresh[band_]));
    agc_.belowUnityRatio = settings.infRatioAboveThresh[band_] != 0;

    const double level = levelFactor * context_.sampleScale * 0.5, range = GainSteps(settings.mbagcRange);
    const int steps = 100 - settings.mbagcThreshold[band_];
    agc_.threshold = TruncateToInt32(level * GainSteps(steps));
    agc_.speechThreshold = TruncateToInt32(level * GainSteps(steps + 50 - settings.mbagcAltThreshold[band_]));
    agc_.maximumGain = TruncateToInt32(range * kUnityGain);
    if (context_.init.voiceOver) {  // it only ducks, and the range moves the point where it begins to
        agc_.maximumGain = kUnityGain;
        agc_.threshold = TruncateToInt32(agc_.threshold * range / 16);
    }
    return {agc_.threshold, agc_.speechThreshold};
}

void CBandDynamics::ConfigureCompressor(const Targets& targets) {
    const GlisseoSettings& settings = context_.settings;
    const int attack = settings.mbcompAtk[band_], release = settings.mbcompRel[band_];
    compressor_.attack = context_.AttackToCoef(Position(attack));
    compressor_.release = context_.ReleaseToCoef(Position(release));
    compressor_.speechAttack = context_.AttackToCoef(Position(attack + settings.mbcompAltAtk[band_]));
    compressor_.speechRelease = context_.ReleaseToCoef(Position(release + settings.mbcompAltRel[band_]));
    compressor_.SetReleaseShape(settings.mbcompProgressive[band_]);
    compressor_.SetRatio(Ratio(settings.mbcompRatio[band_]));
    compressor_.maximumGain = TruncateToInt32(GainSteps(settings.mbcompRange[band_]) * kUnityGain);

    const int threshold = settings.mbcompThreshold[band_];
    compressor_.threshold = Above(targets.music, 100 - threshold);
    compressor_.speechThreshold = Above(targets.speech, Position(settings.mbcompAltThreshold[band_] - threshold));
    for (Channel& channel : channels_)
        channel.keyDelay.SetDelay(std::abs(settings.mbcompSidechainDelay[band_]) * context_.format.sampleRate / 1000);
}

void CBandDynamics::ConfigureLimiters(const Targets& targets) {
    const int latencyMode = context_.mode.latencyMode, delay = GetLimiterDelay(latencyMode);
    const auto& windows = latencyMode == kExtraLowLatency ? kExtraLowLatencyWindows : kLimiterWindows;
    const int window = windows[context_.GetBands() - kFewestBands][band_];
    const bool restart = delay != limiterDelay_ || window != limiterWindow_;
    limiterDelay_ = delay;
    limiterWindow_ = window;

    const int threshold = context_.settings.mblimThreshold[band_];
    const int speechSteps = Position(context_.settings.mblimAltThreshold[band_] - threshold);
    for (Channel& channel : channels_) {
        if (restart) channel.limiter.ConfigureForLookahead(delay, CNewNatl::LookaheadTable(window, false));
        if (band_ < 2) channel.limiter.SetReleaseShifts(6, 8);  // or the gain would follow the wave of the bass
        channel.limiter.SetThreshold(Above(targets.music, 100 - threshold));
        channel.limiter.SetAltThreshold(Above(targets.speech, speechSteps));
    }
}

void CBandDynamics::ConfigureExpanders() {
    const GlisseoSettings& settings = context_.settings;
    const auto speed = [](int position) { return TruncateToInt32(std::exp2(0.06 * position) * 4); };
    for (Channel& channel : channels_) {
        CNoisegate& expander = channel.expander;
        expander.SetThreshold(settings.ngThreshold[band_]);
        expander.floorFraction = TruncateToInt32(256 * GainSteps(100 - settings.ngRange));
        expander.riseSpeed = speed(settings.ngAtk[band_]);
        expander.fallSpeed = speed(settings.ngRel[band_]);
        expander.gainSmoothingShift = kExpanderSmoothing[context_.GetBands() - kFewestBands][band_];
    }
}

void CBandDynamics::ResetLimiters() {
    for (Channel& channel : channels_) channel.limiter.ClearHistory();
}

void CBandDynamics::ResetGains() {
    agc_.gainState = compressor_.gainState = kUnityGain;
}

void CBandDynamics::CopyGainStates(const CBandDynamics& other) {
    agc_.gainState = other.agc_.gainState;
    compressor_.gainState = other.compressor_.gainState;
}

void CBandDynamics::Expand(const CoreBlock& block) {
    int32_t* const* const rows = block.bands[band_].Get();
    for (int c = 0; c < context_.GetChannels(); ++c)
        channels_[c].expander.Process(rows + c, 1, rows[c], block.inverseAgcGain, block.count);
}

void CBandDynamics::RideGain(const CoreBlock& block, int32_t* const* key) {
    int32_t* const* const rows = block.bands[band_].Get();
    const int channels = context_.GetChannels();
    for (CAgc* rider : {&agc_, &compressor_}) {
        rider->gateMode = block.multibandGate;
        rider->SetSpeechMode(block.speech);
    }
    agc_.Process(rows, rows, key, channels, block.count, channels, HasCompressor());
    if (!HasCompressor()) return;
    for (int c = 0; c < channels; ++c) channels_[c].keyDelay.ProcessInPlace(key[c], block.count);
    compressor_.Process(rows, rows, key, channels, block.count);
}

void CBandDynamics::Duck(const CoreBlock& block) {
    int32_t* const* const rows = block.bands[band_].Get();
    const int ducked = context_.GetChannels() / 2;
    agc_.Process(rows, rows, rows + ducked, ducked, block.count);
}

void CBandDynamics::Limit(const CoreBlock& block) {
    const unsigned skipped = context_.GetChannels() == kCoreChannels ? context_.init.eightChannelSkipMask : 0;
    for (int c = 0; c < context_.GetChannels(); ++c) {
        CNewNatl& limiter = channels_[c].limiter;
        int32_t* const samples = block.bands[band_][c];
        limiter.SelectAltThreshold(block.speech);
        if (skipped >> c & 1)
            limiter.DelayOnly(samples, samples, block.count);
        else
            limiter.Process(samples, samples, block.count);
    }
}

void CBandDynamics::SoftClip(const CoreBlock& block) {
    for (int c = 0; c < context_.GetChannels(); ++c) softClipper_.Process(block.bands[band_][c], block.count);
}

// Of the channel that is turned down least. An expander takes away twice the distance to its threshold.
uint16_t CBandDynamics::GetExpanderWord() const {
    if (context_.settings.ngRange == 0) return 0;
    const int channels = context_.GetChannels();
    int32_t level = 1;
    for (int c = 0; c < channels; ++c)
        if (c != kLfeChannel || channels < kSurroundChannels) level = std::max(level, channels_[c].expander.GetLevel());
    return CCoreContext::ClampU16(2 * ReductionWord(level, channels_.front().expander.GetThreshold()));
}

void CBandDynamics::FillMeters(glisseoMeterDataTag& record) {
    int32_t limiterGain = kUnityGain;
    for (Channel& channel : channels_)
        limiterGain = std::min(limiterGain, std::exchange(channel.limiter.minimumGain, kUnityGain));
    const int32_t agc = ReductionWord(agc_.GetLastGain(), agc_.GetMaximumOutputGain());
    const int32_t compressor =
        HasCompressor() ? ReductionWord(compressor_.GetLastGain(), compressor_.GetMaximumOutputGain()) : 0;

    record.expander[band_] = GetExpanderWord();
    record.bandAgc[band_] = CCoreContext::ClampU16(agc);
    record.bandWithCompressor[band_] = CCoreContext::ClampU16(agc + compressor);
    record.bandTotal[band_] = CCoreContext::ClampU16(agc + compressor + ReductionWord(limiterGain, kUnityGain));
    if (band_ != 0) return;
    record.bandRange = RangeWord(agc_.GetMaximumOutputGain());
    record.multibandGate = static_cast<uint8_t>(agc_.gateMode);
}
