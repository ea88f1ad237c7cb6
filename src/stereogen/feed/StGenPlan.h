#pragma once

#include "stereogen/base/FrameworkGeometry.h"
#include "stereogen/feed/StGenSettings.h"
#include "stereogen/settings/BlockSettings.h"

// From the owner's settings to what the framework and the chain do with the next blocks.

// What the settings mean together.
struct StGenFlags {
    bool outputActive = false;  // somebody takes the output, and there is one
    bool linkActive = false;    // the MPX-over-IP link does
    bool altActive = false;     // the output is left and right
    bool pilotActive = false;
    bool rdsActive = false;
    bool rdsInjected = false;      // there is room above the audio for it
    bool compositeActive = false;  // the composite is clipped as a whole
    bool demodClip = false;        // pre-emphasis for receivers
    bool levelOutput = false;      // emphasis of an output without composite
    float outputRate = 0;          // Hz
    float compositeShare = 1;      // of the programme, the rest belongs to pilot and subcarriers
};

// outputWanted: the owner takes the composite.
StGenFlags StGen_DeriveFlags(const StGenSettings& settings, float inputRate, bool outputWanted,
                             bool linkWanted = false);

// Input rates from 8 to 250 kHz.
FrameworkGeometry StGen_PlanRates(const StGenSettings& settings, const StGenFlags& flags, float inputRate);

void StGen_TransferSettings(const StGenSettings& settings, const StGenFlags& flags, const FrameworkGeometry& geometry,
                            BlockSettings& block);
