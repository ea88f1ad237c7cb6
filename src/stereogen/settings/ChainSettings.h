#pragma once

#include <memory>

#include "stereogen/settings/GeneratorClipSettings.h"
#include "stereogen/settings/ModeSettings.h"
#include "stereogen/settings/ModuleSettings.h"

struct MultibandSettings;

// Everything that the processing chain and its modules are set by. Each block gets a copy when it is handed over.
struct ChainSettings {
    ChainSettings();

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
    bool lowpass_direct = false;  // the second low-pass runs before the dynamics; no operator setting

    // Too large to be copied for each block, so copies share it, and an edit makes a new one. No operator setting.
    const MultibandSettings& multiband() const { return *multiband_; }
    MultibandSettings& edit_multiband();  // valid until these settings are copied

    void reset(bool full);

private:
    std::shared_ptr<const MultibandSettings> multiband_;
};
