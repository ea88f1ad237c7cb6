#pragma once

#include "stereogen/settings/ChainIdleSettings.h"
#include "stereogen/settings/GeneratorClipSettings.h"
#include "stereogen/settings/ModeSettings.h"
#include "stereogen/settings/ModuleSettings.h"

// Everything that the processing chain and its modules are set by. Each block gets a copy when it is handed over.
struct ChainSettings : ChainIdleSettings {
    ModeSettings mode;
    EmphasisSettings pre_emphasis{.mode = EmphasisSettings::kNone};  // Clip Demodulated Peaks
    PhaseCorrectionSettings phase_correction;
    GeneratorClipSettings clip;

    // --- Idle: no program switches these on ---
    // The chain's rate and threads stay. Not full: so does what the owner has switched on, but for the kind of output.
    void reset(bool full);
};
