#pragma once

#include "stereogen/settings/BandSplitSet.h"
#include "stereogen/settings/GeneratorClipSettings.h"
#include "stereogen/settings/ModeSettings.h"
#include "stereogen/settings/ModuleSettings.h"

// Everything that the processing chain and its modules are set by. Each block gets a copy when it is handed over.
struct ChainSettings {
    MultipathSettings multipath;
    PhaseRotatorSettings rotator;  // no operator setting
    BandFilterSettings lowpass;
    EmphasisSettings side;          // pre-emphasis before the clipper
    EmphasisSettings output;        // output filters; no operator setting
    EmphasisSettings deemphasis;    // no operator setting
    EmphasisSettings output_stage;  // behind the chain; no operator setting
    BassSettings bass;
    GeneratorClipSettings clip;
    CompositeSettings composite;
    MpxPowerSettings mpx_power;
    TestSignalSettings test_signal;
    ModeSettings mode;
    BandSplitSet band_sets[7];  // no operator setting

    void reset(bool full);
};
