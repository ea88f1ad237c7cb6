#pragma once

#include <array>
#include <cstdint>

// What the operator sets for a group of loudspeakers. Most values are the codes that presets store; the parameters show
// them as dB, Hz and octaves.
namespace speakercomp {

// Loudspeaker positions, in the order of the channels. Neighbours form pairs: front, centre/sub, surround, back.
enum Position : int {
    kLeftFront,
    kRightFront,
    kCenter,
    kSubwoofer,
    kLeftSurround,
    kRightSurround,
    kLeftBack,
    kRightBack
};

inline constexpr int kMaxChannels = 8;
inline constexpr int kMaxPairs = kMaxChannels / 2;
inline constexpr int kMaxInputs = 16;
inline constexpr int kEqBands = 24;
inline constexpr int kAllPasses = 8;
inline constexpr int kLoudnessBands = 6;
inline constexpr int kFullVolume = 100;
inline constexpr uint8_t kOpenThreshold = 100;  // of a limiter

template <class T>
using PerChannel = std::array<T, kMaxChannels>;

template <class T>
constexpr PerChannel<T> ForAllChannels(T value) {
    PerChannel<T> all;
    all.fill(value);
    return all;
}

struct PeakingBand {
    uint8_t frequency = 135;  // 1.04^code Hz
    uint8_t level = 50;       // 0.36 dB a step, 50 is flat
    uint8_t bandwidth = 144;  // 0.05 to 10 octaves
};

// Stored for equipment that processes the settings itself; the core does not apply it.
struct AllPass {
    uint16_t coefficient = 0;
    uint8_t poles = 0;
};

struct FilterBlock {
    uint8_t highPass = 0;  // 0 is off
    uint8_t lowPass = 255;
    std::array<PeakingBand, kEqBands> bands{};
    std::array<AllPass, kAllPasses> allPasses{};
    uint8_t redirectLowPass = 40;
};

// A band that follows the volume: flat at its minimum point, at its full level at its maximum point.
struct LoudnessBand {
    int8_t minimumDb = 0;
    int8_t maximumDb = 0;
    PeakingBand peak;
};

struct LoudnessSettings {
    uint8_t enable = 0;
    std::array<LoudnessBand, kLoudnessBands> bands{{{-3, -15, {80, 76, 196}}, {-3, -10, {248, 55, 182}}}};
};

// Raises every channel's high-pass with the volume, along a line through two points.
struct VolumeHighPass {
    uint8_t enable = 0;
    std::array<int8_t, 2> volumeDb{};
    std::array<uint8_t, 2> code{1, 1};
};

enum BassRedirection : uint8_t { kBassStays, kBassToSubwoofer, kBassToFront };

// What presets store. Gains and thresholds move by 6.02 dB in 25 steps, the master bypass gain in 12.5.
struct SpeakerCompSettings {
    void SetDefaults() { *this = {}; }

    PerChannel<FilterBlock> filters{};
    LoudnessSettings loudness;
    PerChannel<uint8_t> level = ForAllChannels<uint8_t>(50);  // by position
    // The second channel of a pair takes the filters, or the delay, of the first.
    std::array<uint8_t, kMaxPairs> commonEq{1, 0, 1, 1};
    std::array<uint8_t, kMaxPairs> commonDelay{1, 1, 1, 1};
    uint8_t masterGain = 100;
    PerChannel<uint8_t> bassThreshold = ForAllChannels(kOpenThreshold);
    PerChannel<int32_t> delaySamples{};  // of 48 kHz; a negative one delays the other channels
    int32_t allDelaySamples = 0;
    uint8_t defeatDelay = 0;
    PerChannel<uint8_t> invert{};
    PerChannel<uint8_t> protectionThreshold = ForAllChannels(kOpenThreshold);
    PerChannel<uint16_t> routing{1, 2, 4, 8, 16, 32, 64, 128};  // bit i: input i feeds the channel
    PerChannel<uint8_t> volumeLimit = ForAllChannels<uint8_t>(kFullVolume);
    uint8_t masterBypassGain = 75;
    PerChannel<uint8_t> bypassGain = ForAllChannels<uint8_t>(50);
    uint8_t stereoWidth = 0;
    VolumeHighPass volumeHighPass;
    PerChannel<uint8_t> bassRedirection{};
};

enum SignalType : uint8_t { kPinkNoise, kTone };
enum ChannelTestState : uint8_t { kChannelTestOff, kChannelTestA, kChannelTestB };

// The controls of the moment.
struct SpeakerCompLive {
    bool HasTestSignal() const { return testSignal != PerChannel<uint8_t>{}; }

    uint8_t bypass = 0;
    uint8_t volume = kFullVolume;
    PerChannel<uint8_t> testSignal{};  // by position
    PerChannel<uint8_t> mute{};
    PerChannel<uint8_t> solo{};
    uint8_t channelTest = kChannelTestOff;
    uint8_t channelTestA = 0, channelTestB = 0;  // routings of ChannelTest.h
    uint8_t showLimiters = 0;
    uint8_t signalType = kPinkNoise;
    float toneHz = 400;
    uint8_t masterMute = 0;
};

}  // namespace speakercomp
