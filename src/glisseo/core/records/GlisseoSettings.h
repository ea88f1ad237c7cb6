#pragma once

#include <array>
#include <cstdint>

#include "glisseo/dynamics/VantorWidener.h"
#include "glisseo/dynamics/WidebandComp.h"

inline constexpr int kCoreChannels = 8;
inline constexpr int kFewestBands = 2;
inline constexpr int kCoreBands = 7;
inline constexpr int kMainEqSections = 6;
inline constexpr int kSideChainEqSections = WidebandCompSettings::kEqSections;
inline constexpr int kWidebandStages = 3;
inline constexpr int kSoftClippedBands = 2;

using BandValues = std::array<int16_t, kCoreBands>;

constexpr BandValues EveryBand(int16_t value) {
    BandValues values;
    values.fill(value);
    return values;
}

// Where WB2 or WB3 works: the value of its `enable`. WB1 is only on or off, and follows the input AGC.
enum WidebandPosition : int16_t {
    kWidebandOff = 0,
    kPostMultiband = 1,
    kPreMultiband = 2,  // WB2 only
    kPreAgc = 3,        // WB2 only
    kBassOnly = 4,      // on the bass, keyed by the bass
    kBassWideband = 5,  // on the bass, keyed by all bands
};

enum SpeechDetection : int16_t { kSpeechOff, kSpeechAuto, kSpeechForced };
enum LatencyMode : int16_t { kPhaseLinear, kLowLatency, kExtraLowLatency };
enum BassEnhancement : int16_t { kNoBassEnhancement, kBassToLfe, kBassToFront };

// The positions of the operator's controls, as presets hold them; most run from 0 to 100. Thresholds of gates and
// expanders are dBFS. "Alt" values count while speech is detected.
//
// Factory presets leave out what is at its default, so a new default is heard on every station that loads one.
struct GlisseoSettings {
    using SideChainValues = std::array<int16_t, kSideChainEqSections>;

    int16_t presetVersion = 2;

    int16_t gatingThreshold = -30;
    int16_t freezeThreshold = -50;
    int16_t inagcRatio = 67;
    int16_t inagcRange = 56;
    int16_t inagcAttack = 10;
    int16_t inagcRelease = 10;
    int16_t inagcThreshold = 27;
    SideChainValues agcPeqLevel{-33, 8, 42};
    SideChainValues agcPeqFreq{0, 67, 99};
    SideChainValues agcPeqQ{37, 24, 8};
    SideChainValues agcPeqMode{kEqPeaking, kEqPeaking, kEqPeaking};

    std::array<WidebandCompSettings, kWidebandStages> wb{WidebandCompSettings{.enable = 1,
                                                                              .progressive = 25,
                                                                              .maxgr = 100,
                                                                              .ratio = 67,
                                                                              .threshold = 79,
                                                                              .peqLevel = {21, 29, 50},
                                                                              .peqFreq = {15, 60, 20},
                                                                              .peqQ = {30, 20, 20}}};

    int16_t peqBypass = 0;
    std::array<int16_t, kMainEqSections> peqLevel{50, 50, 50, 50, 50, 50};
    std::array<float, kMainEqSections> peqFreq{15, 71, 95, 50, 50, 50};
    std::array<float, kMainEqSections> peqQ{15, 20, 10, 30, 30, 30};
    std::array<int16_t, kMainEqSections> peqMode{kEqPeaking, kEqPeaking, kEqPeaking,
                                                 kEqPeaking, kEqPeaking, kEqPeaking};

    int16_t stereoEnhancerEnable = 0;
    // By band, from the lowest. With four bands only the upper two are widened: 250 Hz to 4 kHz, and above.
    std::array<VantorWidenerSettings, kCoreBands> stereoEnhancer{{{}, {}, {}, {-50}, {-50}, {}, {}}};

    // The downward expanders, which a range of 0 switches off.
    int16_t ngRange = 0;
    BandValues ngThreshold = EveryBand(-50);
    BandValues ngAtk = EveryBand(50);
    BandValues ngRel = EveryBand(50);

    int16_t numBands = 6;
    int16_t mbGatingThreshold = -30;
    int16_t gatingPersistence = 79;

    int16_t mbagcRange = 58;
    int16_t mbagcRatio = 50;
    int16_t mbagcProgressive = 40;
    BandValues mbagcAtk{35, 40, 44, 44, 44, 44, 44};
    BandValues mbagcRel{50, 60, 60, 60, 65, 70, 70};
    BandValues mbagcThreshold{50, 50, 50, 50, 50, 56, 56};  // this and the thresholds below: higher is quieter
    BandValues infRatioAboveThresh{0, 1, 1, 1, 0, 0, 0};    // gains below unity have the ratio that follows
    BandValues ratioAboveThresh = EveryBand(100);
    BandValues mbagcAltAtk = EveryBand(15);
    BandValues mbagcAltRel = EveryBand(5);
    BandValues mbagcAltThreshold = EveryBand(50);
    int16_t mbagcAltInitialized = 0;  // the speech targets have been set to suit the band count

    int16_t mbcompEnable = 0;
    BandValues mbcompProgressive = EveryBand(50);
    BandValues mbcompRange = EveryBand(3);
    BandValues mbcompRatio = EveryBand(100);
    BandValues mbcompAtk{56, 59, 63, 67, 70, 74, 78};
    BandValues mbcompRel{72, 75, 79, 83, 86, 90, 94};
    BandValues mbcompThreshold{82, 84, 90, 90, 90, 86, 83};
    BandValues mbcompSidechainDelay = EveryBand(15);  // ms
    BandValues mbcompAltAtk{};
    BandValues mbcompAltRel{};
    BandValues mbcompAltThreshold = EveryBand(100);

    BandValues mblimThreshold{0, 47, 58, 60, 22, 0, 0};
    BandValues mblimAltThreshold = EveryBand(100);
    std::array<int16_t, kSoftClippedBands> mbclipThreshold{66, 66};
    int16_t speechDetection = kSpeechOff;

    BandValues outmix = EveryBand(50);
    int16_t voiceoverMixGain = 50;
    int16_t finalDrive = 50;
    int16_t bassClipperEnable = 1;
    int16_t bassClipperSlope = 1;  // 1 or 2; 3 is both in a row
    int16_t bassClipperThreshold = 75;
    int16_t outputLevel = 100;
    int16_t loudnessLimiterEnable = 0;
    int16_t loudnessLimiterIntegr = 0;     // window of the loudness meter
    int16_t loudnessLimiterThresh = -240;  // tenths of LKFS
};

// Switches that say how a core runs rather than how it sounds.
struct GlisseoMode {
    int16_t bypass = 0;
    int16_t bypassGain = 50;
    int16_t meterDelay = 0;  // blocks, for meter readers that name none
    int16_t bandListen = 0;  // this band alone is heard, counted from 1
    int16_t latencyMode = kPhaseLinear;
    int16_t monoMixBass = 0;
    int16_t multibandLimiters = 1;
    int16_t bassEnhancement = kBassToLfe;  // in surround
    int16_t bassEnhancementLevel = 75;
    int16_t finalLimiters = 1;
    int16_t noBypassProcessing = 0;  // the stages rest while the core is bypassed
};
