#pragma once

#include "corvexlib/processor/GlisseoNfIdleInit.h"

class CNfBuilder;
class CNfVisMeters;

// All that the core's parameters are bound to.
struct GlisseoControls {
    GlisseoSettings settings;
    GlisseoMode mode;
};

// What the engine wants of its processor: how the core is built, and which controls and meters the operator gets. The
// bases have what could be asked for too.
struct GlisseoNfInit : GlisseoCoreInit, CoreSwitchOptions, GlisseoNfIdleInit {
    CNfBuilder* builder = nullptr;      // its current core gets the parameters
    CNfVisMeters* visMeters = nullptr;  // null: no meters

    int sampleRate = 48000;
    int maxBands = kCoreBands;
    int peqBands = kMainEqSections;

    bool wb2 = true, wb3 = true;  // the second and third wideband compressor
    bool wb1SidechainDelay = true;
    bool ratioOverride = true;
    bool multibandLimitersFixed = false;  // always on

    bool bassClipperAlwaysOn = false;
    bool bassClipperSlope = true;
    bool basicBassClipper = true;              // its threshold is among the Basic controls
    CStringAbbr finalDriveTitles = MakeTitle(  // the identifier is the parameter's key
        "Final Limiter Drive: %+.02f dB|Limiter Drive: %+.02f dB|Lim Drv: %+.01f dB", "final_lim_drive");
    bool outputLevelSection = true;
    bool finalLimitersExternal = false;  // always off: something after the core limits
    bool latencyFixedLow = false;        // the operator doesn't choose

    bool presetProtection = false;
    CStringAbbr metersTitle;  // empty: no title line

    bool HasStereoEnhancer() const { return stereoEnhancerAvailable && processedChannels == 2; }
    bool HasSpeechDetector() const { return speechDetection && !speechDetectionOff; }
    bool HasFinalLimitersSwitch() const { return finalLimitersParam && !finalLimitersExternal; }
    bool HasLatencyChoice() const { return !latencyFixedPhaseLinear && !latencyFixedLow && !latencyFixedExtraLow; }
};
