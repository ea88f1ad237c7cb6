#include "glisseo/core/stages/FinalSection.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "glisseo/math/SampleConversion.h"

namespace {

constexpr int32_t kUnityQ12 = 4096;

// The kinds of the two bass clippers in a row; 0 is off.
std::array<int, 2> GetBassClipperKinds(const GlisseoSettings& settings) {
    if (!settings.bassClipperEnable) return {0, 0};
    if (settings.bassClipperSlope == 3) return {1, 2};
    return {settings.bassClipperSlope == 2 ? 2 : 1, 0};
}

int DelayOf(const std::array<int, 2>& kinds) {
    return CBassClipper::DelayOf(kinds[0]) + CBassClipper::DelayOf(kinds[1]);
}

int GetLongestBassDelay() {
    return DelayOf({1, 2});
}

}  // namespace

CFinalSection::Channel::Channel(int maximumBlock)
    : bassClippers{CBassClipper(maximumBlock), CBassClipper(maximumBlock)} {
    constexpr int kLookahead = CTwoBandLimiter::kLookahead;
    latencyPad.SetSizeAndDelay(GetLongestBassDelay(), 2);
    listenLimiter.ConfigureExplicit(kLookahead, kLookahead, CTwoBandLimiter::kCeiling, 1, 1, 1, 1);
    listenLimiter.SetReleaseShifts(6, 8);
}

CFinalSection::CFinalSection(const CCoreContext& context)
    : context_(context), channels_(context.init.channels, Channel(context.init.maxBlock)) {
    const int32_t ceiling = TruncateToInt32(CTwoBandLimiter::kCeiling * context.sampleScale);
    limiter_.Init(context.init.maxBlock, context.init.channels, this);
    limiter_.SetCeiling(ceiling);
    for (Channel& channel : channels_) channel.listenLimiter.SetThreshold(ceiling);
    bypassVolume_.SetDither(CDitheredVolumeControl::Dither::Random);
}

void CFinalSection::SetFormat() {
    if (context_.init.loudnessLimiter)
        loudnessLimiter_.Init(context_.format.sampleRate, context_.init.samples24, context_.GetChannels());
}

void CFinalSection::Configure() {
    const GlisseoSettings& settings = context_.settings;
    drive_.Set(TruncateToInt32(std::exp2(settings.finalDrive / 50.0) * 2048));
    const int32_t outputGain = TruncateToInt32(std::exp2(0.06 * settings.outputLevel) * 64);
    outputGain_.Set(outputGain >= 4050 && outputGain <= 4120 ? kUnityQ12 : outputGain);

    const bool plainWire = context_.IsResting() && !context_.init.bypassPathOption;
    bypassVolume_.SetGainDb(plainWire ? 0 : static_cast<float>(context_.mode.bypassGain - 50) * 0.36f);
    loudnessLimiter_.threshold = settings.loudnessLimiterThresh * 0.1f;
    loudnessLimiter_.integrationSetting = settings.loudnessLimiterIntegr;
    ConfigureBassClippers();
}

void CFinalSection::ConfigureBassClippers() {
    const std::array kinds = GetBassClipperKinds(context_.settings);
    const int32_t level =
        TruncateToInt32(std::exp2(context_.settings.bassClipperThreshold / 100.0) * context_.sampleScale * 16300);
    for (Channel& channel : channels_) {
        for (size_t i = 0; i < kinds.size(); ++i)
            channel.bassClippers[i].SetMode(context_.format.sampleRate, level, kinds[i]);
        channel.latencyPad.SetDelay(context_.init.extraLatencyOption ? GetLongestBassDelay() - DelayOf(kinds) : 0);
    }
}

void CFinalSection::Reset() {
    limiter_.ResetLimiters();
    drive_.Restart();
    outputGain_.Restart();
    for (Channel& channel : channels_) {
        for (CBassClipper& clipper : channel.bassClippers) clipper.ResetState();
        channel.latencyPad.SetResetFlag();
        channel.listenLimiter.ClearHistory();
    }
}

int CFinalSection::GetLatency(const GlisseoSettings& settings, const GlisseoMode& mode) const {
    const int bass = context_.init.extraLatencyOption ? GetLongestBassDelay() : DelayOf(GetBassClipperKinds(settings));
    return bass + (UsesLimiter(mode) ? limiter_.GetLatency() : 0);
}

int CFinalSection::GetBypassLatency() const {
    return context_.mode.bypass && LimitsBypass() ? limiter_.GetLatency(true) : 0;
}

int32_t CFinalSection::GetCeiling() const {
    const bool limited = context_.mode.bypass ? LimitsBypass() : UsesLimiter(context_.mode);
    return limited ? TruncateToInt32(CTwoBandLimiter::kCeiling * context_.sampleScale) : INT32_MAX;
}

// The drive and the bass clippers work in bypass too, so that they are ready when it ends.
void CFinalSection::Process(const CoreBlock& block, int32_t* const* low, int32_t* const* high, int32_t* const* out) {
    const bool listening = context_.mode.bandListen != 0;
    if (!listening) {
        Drive(low, high, block.count);
        ClipBass(low, high, block.count);
    }
    if (context_.mode.bypass)
        Bypass(block, out);
    else if (listening)
        ListenToBand(block, out);
    else if (UsesLimiter(context_.mode))
        Limit(low, high, out, block.count);
    else
        for (int c = 0; c < context_.GetChannels(); ++c) AddSamples(low[c], high[c], out[c], block.count);
    context_.MarkStage2("Core Stage2 FinalLim");
    if (!context_.mode.bypass) SetOutputLevel(out, block.count);
}

void CFinalSection::Drive(int32_t* const* low, int32_t* const* high, int count) {
    for (int c = 0; c < context_.GetChannels(); ++c)
        for (int32_t* part : {low[c], high[c]}) drive_.Scale(part, part, count);
    drive_.Advance(count);
    context_.MarkStage2("Core Stage2 PflGain");
    if (!context_.mode.bypass)
        context_.Raise({.code = GlisseoCoreEvent::kPostMultiband, .a = low, .b = high, .samples = count});
    context_.MarkStage2("Core Stage2 PostPre2bLimCallback");
}

void CFinalSection::ClipBass(int32_t* const* low, int32_t* const* high, int count) {
    for (int c = 0; c < context_.GetChannels(); ++c) {
        for (CBassClipper& clipper : channels_[c].bassClippers)
            clipper.Process(low[c], high[c], low[c], high[c], count);
        if (context_.init.extraLatencyOption)
            channels_[c].latencyPad.ProcessInPlace(std::array{low[c], high[c]}.data(), count);
    }
    context_.Raise({.code = GlisseoCoreEvent::kPostBassClipper, .a = low, .b = high, .samples = count});
    context_.MarkStage2("Core Stage2 PostBassClipper");
}

void CFinalSection::Limit(int32_t* const* low, int32_t* const* high, int32_t* const* out, int count) {
    context_.Raise({.code = GlisseoCoreEvent::kPreFinalLimiter, .a = low, .b = high, .samples = count});
    limiter_.Process(low, high, out, context_.GetChannels(), count);
    context_.Raise({.code = GlisseoCoreEvent::kPostFinalLimiter, .a = low, .b = high, .samples = count});
    context_.MarkStage2("Core Stage2 Post2bLimiter");
}

void CFinalSection::OnTwoBandSum(CTwoBandLimiter&, int32_t* const* sums, int /*channels*/, int count) {
    context_.Raise({.code = GlisseoCoreEvent::kTwoBandSum, .a = sums, .samples = count});
}

void CFinalSection::ListenToBand(const CoreBlock& block, int32_t* const* out) {
    const CChannelRows& band = block.bands[std::clamp<int>(context_.mode.bandListen, 1, context_.GetBands()) - 1];
    for (int c = 0; c < context_.GetChannels(); ++c) channels_[c].listenLimiter.Process(band[c], out[c], block.count);
}

void CFinalSection::Bypass(const CoreBlock& block, int32_t* const* out) {
    CopyRows(block.dry.Get(), out, context_.GetChannels(), block.count);
    bypassVolume_.Process(out, context_.GetChannels(), block.count);
    context_.Raise({.code = GlisseoCoreEvent::kPostMultiband, .a = out, .samples = block.count, .index = 1});
    if (LimitsBypass()) {
        Limit(nullptr, out, out, block.count);
    } else if (UsesLimiter(context_.mode)) {
        context_.Raise({.code = GlisseoCoreEvent::kLimiterSkipped, .a = out, .samples = block.count});
        limiter_.RequestReset();
    }
}

void CFinalSection::SetOutputLevel(int32_t* const* out, int count) {
    for (int c = 0; c < context_.GetChannels(); ++c) outputGain_.Scale(out[c], out[c], count);
    outputGain_.Advance(count);
    context_.MarkStage2("Core Stage2 OutputGain");
    if (LimitsLoudness()) loudnessLimiter_.Process(out, count);
    context_.MarkStage2("Core Stage2 LdLim");
}

void CFinalSection::FillMeters(glisseoMeterDataTag& record) {
    const GlisseoMode& mode = context_.mode;
    record.limitersPresent = mode.finalLimiters != 0;
    for (int c = 0; c < context_.GetChannels(); ++c) {
        CNewNatl& listen = channels_[c].listenLimiter;
        const int32_t listenMinimum = std::exchange(listen.minimumGain, kUnityGain);
        const auto minima = std::exchange(limiter_.GetChannel(c)->minima, {});
        if (!mode.finalLimiters) continue;
        const auto toWord = [](int32_t gain) { return static_cast<uint16_t>(CCoreContext::GainToAttenWord(gain)); };
        record.limiterTotal[c] = toWord(mode.bandListen ? listenMinimum : minima.overall);
        record.limiterLast[c] = toWord(mode.bandListen ? listen.releaseState >> 13 : minima.sum);
    }
    record.loudnessLimiterPresent = LimitsLoudness();
    if (LimitsLoudness() && !mode.bypass)
        record.loudnessLimiter = static_cast<int16_t>(loudnessLimiter_.totalReduction * 100);
}
