#pragma once

#include "stereogen/base/StGenAffinity.h"
#include "stereogen/settings/ChainSettings.h"

// Decided once, when the engine starts.
struct StGenSetup {
    int worker_threads = 2;  // up to 7; 0 processes blocks on the calling thread
    StGenAffinity affinity;

    // --- Idle: no program sets these, so their defaults hold ---
    int mode = 0;                  // 1 composite without pilot and RDS, 2 left and right
    bool lower_chain_rate = true;  // the chain runs at the rate that the bandwidth needs, not at the input's
    bool short_rf_frames = true;   // the cheaper forms of the clipper's measurements
};

// All that the owner can set.
struct StGenSettings {
    int worker_threads = 2;
    StGenAffinity affinity;
    ChainSettings chain;

    void set_up(const StGenSetup& setup);  // all else is at its default afterwards
};
