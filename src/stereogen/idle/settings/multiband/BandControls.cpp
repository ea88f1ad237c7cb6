#include "stereogen/idle/settings/multiband/BandControls.h"

namespace {

struct CoreTuning {
    float c3, c4;
    int32_t core_mode;
    float c7, c5;
};

void tune_for_limiter(BandCore& core, const CoreTuning& tuning) {
    core.c2 = 0;
    core.c3 = tuning.c3;
    core.c4 = tuning.c4;
    core.core_mode = tuning.core_mode;
    core.mode_value = core.c6 = 1;
    core.c5 = tuning.c5;
    core.c7 = tuning.c7;
    core.c8 = 0;
    core.long_limit = 2050000;
}

}  // namespace

void BandGainControl::Init(int new_kind, BandCore& core) {
    const bool is_fine = new_kind == kFine;
    *this = {.kind = new_kind, .g5 = is_fine ? 1.0f : 0.0f, .fine = is_fine};

    core.core_mode = kind == 1 || fine ? 1 : 0;
    core.mode_value = kind == 1 || fine ? 0 : 1;
    core.gains[5] = 1;
    core.length = kind == 1 ? 1.5f : kind == 2 ? 8192 : 16384;
    core.long_limit = kind == 3 ? 24525 : 2097152;
    core.c2 = 1;
    core.c3 = 4;
    core.c4 = kind == 1 ? 50 : 250;
    core.c5 = kind == 3 ? 1 : kind == 0 ? 6 : 3;
    core.c6 = fine ? 0.5f : 0;
}

void BandLimitControl::Attach(BandCore& core, bool frequency_domain, bool variant) {
    flags = {.tight = flags.tight,
             .first_domain = frequency_domain && !variant,
             .second_domain = !frequency_domain && variant,
             .long_form = frequency_domain && variant};
    ApplyDefaults(core);
}

void BandLimitControl::ApplyDefaults(BandCore& core) {
    *this = {.l32 = l32, .flags = flags};
    const bool slow = flags.second_domain || flags.long_form;
    if (slow) l6 = 45, l8 = 6, l27 = 2, l28 = 1.5f;
    if (slow || flags.tight) l12 = 15, l21 = true;
    l33 = flags.tight || flags.second_domain;
    if (flags.burst) l47 = 20, l48 = 4;

    if (flags.first_domain) {
        l18 = 0, l39 = 0, l41 = 6;
        core.length = 32768;
        tune_for_limiter(core, {.c3 = 4, .c4 = 2.5f, .core_mode = 5, .c7 = 0, .c5 = 1000});
    }
    if (flags.second_domain) {
        l37 = 10, l38 = 16;
        core.length = 21344.451f;
        tune_for_limiter(core, {.c3 = 1680, .c4 = 2625, .core_mode = 9, .c7 = 512, .c5 = 1000});
    }
    if (flags.long_form) {
        l31 = 1024, l32 = 4;
        tune_for_limiter(core, {.c3 = 1680, .c4 = 2625, .core_mode = 9, .c7 = 32, .c5 = 2});
    }
}
