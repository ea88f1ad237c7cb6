#include "speakercomp/core/SpeakerPlan.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "glisseo/math/SampleConversion.h"
#include "speakercomp/core/ChannelTest.h"

namespace speakercomp {
namespace {

using Sources = SpeakerPlan::Sources;

constexpr double kUnityVolume = 1 << 24;
constexpr double kUnityOverride = 4096;
constexpr double kProtectionShare = 2040.0 / 2048;  // of full scale: room for the limiter's overshoot

// A level code as a factor.
double Factor(int code, int unityCode) {
    return std::exp2((code - unityCode) / 25.0);
}

// The third loudspeaker of a 2.1 system is the subwoofer.
size_t PositionOf(size_t channel, int channelCount) {
    return channelCount == 3 && channel == 2 ? size_t{kSubwoofer} : channel;
}

// Whose settings a member of a pair takes.
size_t Leader(size_t index, const std::array<uint8_t, kMaxPairs>& isCommon) {
    return isCommon[index / 2] ? index & ~size_t{1} : index;
}

// A single input that isn't there wraps round, so that mono feeds both sides.
uint16_t InputsOf(uint16_t routing, int inputCount) {
    if (std::has_single_bit(routing)) return static_cast<uint16_t>(1U << (std::countr_zero(routing) % inputCount));
    return static_cast<uint16_t>(routing & ((1U << inputCount) - 1));
}

double VolumeFactor(const Sources& sources, size_t channel) {
    // A test signal always obeys the volume.
    if (sources.volumeOverride && !sources.live.HasTestSignal()) return *sources.volumeOverride / kUnityOverride;
    const int volume = std::min(sources.live.volume, sources.settings.volumeLimit[channel]);
    return std::trunc(std::pow(1.035265, volume) * 5242.88 * volume + 0.126976) / kUnityVolume;
}

double GainOf(const Sources& sources, size_t channel, size_t position) {
    const SpeakerCompSettings& settings = sources.settings;
    if (sources.live.masterMute) return 0;
    const double trim = sources.live.bypass
                            ? Factor(2 * settings.masterBypassGain, 150) * Factor(settings.bypassGain[channel], 50)
                            : Factor(settings.masterGain, 100) * Factor(settings.level[position], 50);
    return trim * VolumeFactor(sources, channel);
}

BassRedirection RedirectionOf(uint8_t wanted, int channelCount) {
    if (wanted == kBassToSubwoofer && channelCount > kSubwoofer) return kBassToSubwoofer;
    if (wanted == kBassToFront && channelCount > kRightFront) return kBassToFront;
    return kBassStays;
}

// The settings count samples of 48 kHz, which the operator sees as milliseconds; loudspeakers stay in step at any rate.
PerChannel<int> DelaysOf(const SpeakerCompSettings& settings, size_t channelCount, int sampleRate) {
    constexpr int64_t kSettingsRate = 48000;
    PerChannel<int> delays{};
    if (settings.defeatDelay) return delays;
    int earliest = 0;
    for (size_t i = 0; i < channelCount; ++i) {
        delays[i] = settings.delaySamples[Leader(i, settings.commonDelay)] + settings.allDelaySamples;
        earliest = std::min(earliest, delays[i]);
    }
    for (int& delay : delays) delay = static_cast<int>((delay - earliest) * int64_t{sampleRate} / kSettingsRate);
    return delays;
}

SectionDesign DesignSideFilter(int width, int sampleRate) {
    EqSection<double> section;
    static_cast<void>(DesignEqSection(section, kEqPeaking, width * 0.12, 600, sampleRate, 4.0, 0));
    return section;
}

}  // namespace

SpeakerPlan::SpeakerPlan(const Sources& sources) : format(sources.format), live(sources.live) {
    const SpeakerCompSettings& settings = sources.settings;
    const auto count = static_cast<size_t>(format.channelCount);
    const bool isBypassed = live.bypass != 0;
    const bool hasSolo = std::any_of(live.solo.begin(), live.solo.begin() + count, [](uint8_t on) { return on; });
    const int highPassFloor = GetVolumeHighPassCode(settings.volumeHighPass, live.volume);
    const PerChannel<int> delays = DelaysOf(settings, count, format.sampleRate);

    for (size_t i = 0; i < count; ++i) {
        const size_t position = PositionOf(i, format.channelCount);
        // Band limits and limiters protect the loudspeakers, so they stay in bypass.
        CChannelEQ::Design eq(settings.filters[Leader(position, settings.commonEq)], highPassFloor, format.sampleRate);
        if (isBypassed) eq.bands = {};
        const double fullScale = sources.fullScale;
        channels[i] = {
            .inputs = InputsOf(settings.routing[i], format.inputCount),
            .isSilenced = live.mute[i] || (hasSolo && !live.solo[i]),
            .playsTestSignal = live.testSignal[position] != 0,
            .gain = static_cast<float>(GainOf(sources, i, position)),
            .eq = eq,
            .bass = RedirectionOf(settings.bassRedirection[i], format.channelCount),
            .delaySamples = isBypassed ? 0 : delays[i],
            .bassCeiling = SaturateToInt32(Factor(settings.bassThreshold[i], kOpenThreshold) * fullScale),
            .protectionCeiling =
                SaturateToInt32(Factor(settings.protectionThreshold[i], kOpenThreshold) * fullScale * kProtectionShare),
            .isInverted = !isBypassed && settings.invert[i],
        };
        isAudible |= channels[i].gain != 0;
        hasTestSignal |= channels[i].playsTestSignal;
        limitsBass |= settings.bassThreshold[i] != kOpenThreshold;
    }

    if (format.channelCount == kChannelTestChannels && live.channelTest != kChannelTestOff) {
        channelTest = live.channelTest == kChannelTestA ? live.channelTestA : live.channelTestB;
    }
    if (isBypassed) return;
    if (count == 2 && settings.stereoWidth != 0) sideFilter = DesignSideFilter(settings.stereoWidth, format.sampleRate);
    if (!hasTestSignal) loudness = CLoudness::Design(settings.loudness, live.volume, format.sampleRate);
}

}  // namespace speakercomp
