#pragma once

#include <cstdint>
#include <optional>

#include "glisseo/equaliser/EqSection.h"
#include "speakercomp/core/ChannelEQ.h"
#include "speakercomp/core/Loudness.h"

namespace speakercomp {

struct SpeakerCompFormat {
    int inputCount = 0;  // 0: as many as channels
    int channelCount = 2;
    int sampleRate = 44100;
    int meterBlockValue = 0;  // copied into the meter records
};

// Everything that the audio thread needs of the settings, worked out beforehand.
struct SpeakerPlan {
    struct Sources {
        SpeakerCompSettings settings;
        SpeakerCompLive live;
        SpeakerCompFormat format;
        int32_t fullScale = 32768;
        std::optional<int> volumeOverride;  // 4096 is unity
    };

    struct Channel {
        uint16_t inputs = 0;  // bit i: input i, which exists
        bool isSilenced = false;
        bool playsTestSignal = false;
        float gain = 0;
        CChannelEQ::Design eq;
        BassRedirection bass = kBassStays;
        int delaySamples = 0;
        int32_t bassCeiling = 0, protectionCeiling = 0;
        bool isInverted = false;
    };

    SpeakerPlan() = default;
    explicit SpeakerPlan(const Sources& sources);

    SpeakerCompFormat format;
    SpeakerCompLive live;
    PerChannel<Channel> channels{};
    bool isAudible = false;  // the volume, or whatever else sets the level, lets something through
    int channelTest = 0;     // a routing of ChannelTest.h
    bool hasTestSignal = false;
    SectionDesign sideFilter;  // widens the stereo image
    CLoudness::Design loudness;
    bool limitsBass = false;
};

}  // namespace speakercomp
