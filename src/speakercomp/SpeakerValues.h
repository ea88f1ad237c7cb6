#pragma once

#include <array>
#include <cstdint>

#include "speakercomp/core/SpeakerCompSettings.h"

class CNfParameter;

// The records that the block's parameters are bound to.
namespace speakercomp {

struct RoutingToggles {
    std::array<int32_t, kMaxInputs> input{};
};

// What presets hold. A preset changes many of them, so they are applied together.
struct PresetValues {
    SpeakerCompSettings settings;
    PerChannel<RoutingToggles> routing{};
};

// What acts at once.
struct ControlValues {
    SpeakerCompLive live;
    int32_t toneCode = 2011;  // about 400 Hz
    uint8_t channelTestOn = 0, channelTestUsesB = 0;
    int32_t keyboardVolume = 0;
    int32_t setsStartupVolume = 0, startupVolume = 50;
    int32_t pingDb = -24;
    float startupPingSeconds = 0;
};

inline constexpr int kToneCurve = 60;
// By which the block knows parameters.
inline constexpr int kPingCommand = 5895456, kChannelTestSwitch = 5895449;

// The parameters that the block works with by itself; null where the options leave them out.
struct KeptParameters {
    CNfParameter* volume = nullptr;
    CNfParameter* mute = nullptr;
    CNfParameter* masterGain = nullptr;
    CNfParameter* highPassReadout = nullptr;
    std::array<CNfParameter*, kLoudnessBands> loudnessReadouts{};
};

}  // namespace speakercomp
