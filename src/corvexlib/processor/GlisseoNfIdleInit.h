#pragma once

#include <string>

#include "glisseo/core/CoreSwitch.h"
#include "newframeworklib/choices/NfGrayList.h"
#include "newframeworklib/texts/NfTitle.h"

class CGlisseoNfCallback;
class CNfVisMeters;

// Idle: the engine sets none of these fields of GlisseoNfInit, so their defaults hold.
struct GlisseoNfIdleInit {
    CNfVisMeters* visMetersB = nullptr;  // of the core that is not heard
    CGlisseoNfCallback* hooks = nullptr;
    int processedChannels = 0;  // 0: all that are built

    // For processing that happens elsewhere, and no core here. The records give the first values and get every change.
    bool externalSettings = false;
    GlisseoSettings* externalSettingsRecord = nullptr;
    GlisseoMode* externalModeRecord = nullptr;
    const glisseoMeterDataTag* meterOption = nullptr;  // what the meters then show; read on the vis thread

    // Presets.
    bool presetTags = false;
    std::string tagsText = "Main,User";
    bool adjustmentLevels = true;  // Basic, Intermediate and Expert
    bool basicOnly = false;
    CNfParameterAutoGrayList commonGrayConditions;

    // Wideband compressors, and where they may be put.
    bool wb1 = true;
    bool wb2PreMultiband = true;
    bool wbBassOnlyItem = true;
    bool wbBassWbItem = true;

    bool monoBassOption = false;
    bool speechDetection = false;
    bool speechDetectionOff = false;  // the controls, but no detector
    bool speechThreaded = false;

    bool bassClipperSection = true;
    int outputLevelMax = 100;
    bool finalLimitersParam = false;

    bool bypassSection = true;
    bool bypassKeepsProcessing = true;
    bool noBypassProcessingParam = false;  // the operator decides that

    bool latencyPhaseLinearItem = true;
    bool latencyFixedPhaseLinear = false, latencyFixedExtraLow = false;
    CStringAbbr latencyModeTitle = MakeTitle("Latency Mode|Latency");
    CStringAbbr phaseLinearTitle = MakeTitle("Phase Linear|Phase Lin|Linear|PL");

    // Audio sets for listening inside the core, and the titles of their groups.
    bool monitorTaps = false;
    CStringAbbr peqPreviewTitle =
        MakeTitle("Parametric EQ Preview|Parametric\nEQ Preview|PEQ Preview|PEQ\nPreview|PEQ Prev|PEQ");
    CStringAbbr sidechainsTitle = MakeTitle("Sidechains|Side\nchains|SC");
    CStringAbbr multibandTitle = MakeTitle("Multiband|Multi-\nband|MB");

    // Meters.
    bool meterFlag = true;  // the title line names the preset
    CStringAbbr outputTitle = MakeTitle("Output|Out");
    CStringAbbr finalLimitersMeterTitle = MakeTitle("Final Limiters|Lim|Li");
    CStringAbbr loudnessLimitersMeterTitle = MakeTitle("Loudness Limiters|LdLim|LdL");
    float meterScaleA = 2.5F;  // width to height up to which the stereo enhancer gets a row above the others
    float meterScaleB = 4.0F;  // and from which the meters stand in two halves
    float meterScaleC = 0.5F;  // share of the first half
};
