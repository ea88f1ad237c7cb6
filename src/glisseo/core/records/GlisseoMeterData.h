#pragma once

#include <array>
#include <cstdint>

#include "glisseo/core/records/GlisseoSettings.h"
#include "nfcommonlib/audio/MeterDelayManager.h"

// The bars of the core's meters. Levels grow with the signal, reductions with the gain taken away from a stage's
// maximum. Reductions of stages in a row are given as running totals, so that they can be drawn as one stacked bar.
template <class Word>
struct GlisseoMeterBars {
    using Channels = std::array<Word, kCoreChannels>;
    using Bands = std::array<Word, kCoreBands>;

    Channels inputLevel;  // held back by the core's latency
    Word inputTotal;      // input AGC, WB1, and WB2 while it stands before the crossover
    Word inputWithWb1;
    Word inputAgc;
    Word preAgc;      // WB2 while it stands before the input AGC; part of the three above
    Word inputRange;  // the largest word when these stages can add no gain
    Bands expander;
    Bands bandTotal;  // AGC, compressor and limiter
    Bands bandAgc;
    Bands bandWithCompressor;
    Word bandRange;
    Channels limiterTotal;
    Channels limiterLast;
    Channels outputLevel;
};

// What the stages of a core showed after one block.
struct glisseoMeterDataTag : GlisseoMeterBars<uint16_t> {
    int32_t ringPosition;
    int32_t blocks;
    uint8_t bandCount;
    uint8_t channelCount;
    uint8_t bypassed;
    uint8_t limitersPresent;
    GlisseoMeterBars<uint8_t> compact;  // the high bytes of the bars; filled when the record is read
    BandValues stereoEnhancer;          // gain of the side signal; 1000 is 18 dB
    uint8_t stereoEnhancerMask;         // a bit for each band that has it on
    std::array<WidebandCompStatus, kWidebandStages> wb;
    uint8_t loudnessLimiterPresent;
    int16_t loudnessLimiter;  // hundredths of a dB, 0 or below
    uint8_t inputAgcGate;     // CAgc::GateMode
    uint8_t multibandGate;
    uint8_t speech;
    std::array<int32_t, kCoreChannels> outputPeak;  // samples
};

// The core's meter records. A reader gets the highest levels and deepest reductions since its last read.
class CGlisseoMeterRing : public CMeterDelayManager<glisseoMeterDataTag> {
    void Merge(const glisseoMeterDataTag& record, glisseoMeterDataTag& into) override;
    void Finish(glisseoMeterDataTag& record) override;
};

// The word for a gain below a maximum, 1792 a dB. Not limited, since words are added up first.
int32_t ReductionWord(int32_t gain, int32_t maximumGain);

// The word for a stage's maximum gain: 65535 at 0 dB, 0 at 48 dB.
inline constexpr uint16_t kNoRangeWord = 65535;
uint16_t RangeWord(int32_t maximumGain);
