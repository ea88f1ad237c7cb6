#pragma once

#include "stereogen/chain/BandSplitSet.h"
#include "stereogen/chain/ModeSettings.h"
#include "stereogen/clip/GeneratorClipSettings.h"
#include "stereogen/modules/base/ModuleSettings.h"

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
