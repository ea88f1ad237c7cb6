#pragma once

#include <string>

#include "glisseo/core/CoreSwitch.h"
#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/texts/NfTitle.h"

class CGlisseoNfCallback;
class CNfBuilder;
class CNfVisMeters;

// All that the core's parameters are bound to.
struct GlisseoControls {
    GlisseoSettings settings;
    GlisseoMode mode;
};

// What a product wants of its processor: how the cores are built, and which controls and meters the operator gets.
struct GlisseoNfInit : GlisseoCoreInit, CoreSwitchOptions {
    CNfBuilder* builder = nullptr;       // its current core gets the parameters
    CNfVisMeters* visMeters = nullptr;   // null: no meters
    CNfVisMeters* visMetersB = nullptr;  // of the core that is not heard
    CGlisseoNfCallback* hooks = nullptr;

    int sampleRate = 48000;
    int processedChannels = 0;  // 0: all that are built
    int maxBands = kCoreBands;
    int peqBands = kMainEqSections;

    // For processing that happens elsewhere, and no core here. The records give the first values and get every change.
    bool externalSettings = false;
    GlisseoSettings* externalSettingsRecord = nullptr;
    GlisseoMode* externalModeRecord = nullptr;
    const glisseoMeterDataTag* meterOption = nullptr;  // what the meters then show; read on the vis thread

    // Presets.
    bool presetTags = false;
    std::string tagsText = "Main,User";
    bool presetProtection = false;
    bool adjustmentLevels = true;  // Basic, Intermediate and Expert
    bool basicOnly = false;
    bool basicBassClipper = true;  // its threshold is among the Basic controls
    CNfParameterAutoGrayList commonGrayConditions;

    // Wideband compressors, and where they may be put.
    bool wb1 = true, wb2 = true, wb3 = true;
    bool wb1SidechainDelay = true;
    bool wb2PreMultiband = true;
    bool wbBassOnlyItem = true;
    bool wbBassWbItem = true;

    bool ratioOverride = true;
    bool multibandLimitersFixed = false;  // always on
    bool monoBassOption = false;
    bool speechDetection = false;
    bool speechDetectionOff = false;  // the controls, but no detector
    bool speechThreaded = false;

    bool bassClipperSection = true;
    bool bassClipperAlwaysOn = false;
    bool bassClipperSlope = true;
    CStringAbbr finalDriveTitles = MakeTitle(  // the identifier is the parameter's key
        "Final Limiter Drive: %+.02f dB|Limiter Drive: %+.02f dB|Lim Drv: %+.01f dB", "final_lim_drive");
    bool outputLevelSection = true;
    int outputLevelMax = 100;
    bool finalLimitersParam = false;
    bool finalLimitersExternal = false;  // always off: something after the core limits

    bool bypassSection = true;
    bool bypassKeepsProcessing = true;
    bool noBypassProcessingParam = false;  // the operator decides that

    bool latencyPhaseLinearItem = true;
    bool latencyFixedPhaseLinear = false, latencyFixedLow = false, latencyFixedExtraLow = false;
    CStringAbbr latencyModeTitle = MakeTitle("Latency Mode|Latency");
    CStringAbbr phaseLinearTitle = MakeTitle("Phase Linear|Phase Lin|Linear|PL");

    // Audio sets for listening inside the core, and the titles of their groups.
    bool monitorTaps = false;
    CStringAbbr peqPreviewTitle =
        MakeTitle("Parametric EQ Preview|Parametric\nEQ Preview|PEQ Preview|PEQ\nPreview|PEQ Prev|PEQ");
    CStringAbbr sidechainsTitle = MakeTitle("Sidechains|Side\nchains|SC");
    CStringAbbr multibandTitle = MakeTitle("Multiband|Multi-\nband|MB");

    // Meters.
    CStringAbbr metersTitle;  // empty: no title line
    bool meterFlag = true;    // the title line names the preset
    CStringAbbr outputTitle = MakeTitle("Output|Out");
    CStringAbbr finalLimitersMeterTitle = MakeTitle("Final Limiters|Lim|Li");
    CStringAbbr loudnessLimitersMeterTitle = MakeTitle("Loudness Limiters|LdLim|LdL");
    float meterScaleA = 2.5F;  // width to height up to which the stereo enhancer gets a row above the others
    float meterScaleB = 4.0F;  // and from which the meters stand in two halves
    float meterScaleC = 0.5F;  // share of the first half

    bool HasStereoEnhancer() const { return stereoEnhancerAvailable && processedChannels == 2; }
    bool HasSpeechDetector() const { return speechDetection && !speechDetectionOff; }
    bool HasFinalLimitersSwitch() const { return finalLimitersParam && !finalLimitersExternal; }
    bool HasLatencyChoice() const { return !latencyFixedPhaseLinear && !latencyFixedLow && !latencyFixedExtraLow; }
};
