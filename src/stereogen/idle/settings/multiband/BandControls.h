#pragma once

#include <array>
#include <cstdint>

#include "stereogen/settings/EqCurve.h"

// The tuning of one band of a multiband stage. This generator has no module that runs such a band, so most values have
// a number in place of a name, and no unit. Setting a controller up also tunes the core that it is given.

struct BandCore {
    void Reset() { *this = {}; }

    bool on = false, second_state = false;
    int32_t mode = 2, second_mode = 2;
    std::array<float, 7> gains{1, 1, 1, 1, 1, 1, 1};
    float length = 8192;
    float c2 = 0.5f, c3 = 30, c4 = 75;
    int32_t core_mode = 0;
    float mode_value = 0;
    float c5 = 1000, c6 = 1;
    EqCurve curve{-1};
    float long_limit = 2097152;
    float c7 = 512;
    int32_t c8 = 1;
    float c9 = 0;
};

struct BandGainControl {
    static constexpr int kFine = -1;  // the kind that nine bands use

    void Init(int new_kind, BandCore& core);

    int32_t kind = 0;
    float g1 = 25, g2 = 1, g3 = 0;
    bool g4 = false;
    float g4a = 2, g4b = 1.5f, g4c = 1, g4d = 4;
    float g5 = 0, g6 = 1, g7 = 1, g8 = 0, g9 = 0.03f, g10 = 10, g11 = 1.5678f, g12 = 160;
    int32_t g13 = 3;
    float g14 = 70, g15 = 0;
    bool g15_on = true;
    float g15a = 1, g15b = 1;
    bool g15c = true, fine = false;
    float g16 = 0, g17 = 1.25f, g18 = 1.5f, g19 = 1;
    bool g20 = true;
    float g20a = 1, g21 = 0.5f, g22 = 0.0166f, g23 = 2, g24 = 1, g25 = 0.05f, g26 = 0.4f, g27 = 0.1f, g28 = 1;
    float g29 = 0.00001f, g30 = 1, g31 = 1;
    bool closing = true;
};

struct BandLimitControl {
    // Choose the defaults, which leave them as they are.
    struct Flags {
        bool tight = false;
        bool first_domain = false, second_domain = false;  // two forms in the frequency domain
        bool burst = false;
        bool long_form = false;
    };

    void Attach(BandCore& core, bool frequency_domain, bool variant);
    void ApplyDefaults(BandCore& core);

    bool l1 = true;
    float l2 = 1;
    bool l3 = true;
    float l4 = 1, l5 = 0, l6 = 50, l7 = 0.1f, l8 = 50, l9 = 0, l10 = 1;
    bool l11 = true;
    float l12 = 0, l13 = 200, l14 = 0.05f, l15 = 0.025f, l16 = 4, l17 = 1, l18 = 4, l19 = 0, l20 = 1;
    bool l21 = false;
    float l22 = 0, l23 = 0;
    int32_t l24 = 1;
    float l25 = 1, l26 = 1, l27 = 99, l28 = 1, l29 = 1, l30 = 12, l31 = 130072, l32 = 0;
    bool l33 = false;
    float l34 = 20;
    bool l35 = false;
    float l36 = 12.5f, l37 = 12, l38 = 18, l39 = 1, l40 = 0.5f, l41 = 12;
    bool l42 = false;
    Flags flags;
    int32_t l43 = 2;
    bool l44 = true, l45 = false;
    float l46 = 30;
    int32_t l47 = 1, l48 = 1, l49 = 1;
    float l50 = 0.125f;
    bool l51 = true, l52 = true, l53 = false;
    float l54 = 0.25f;
    int32_t l55 = 1;
    float l56 = 2097152;
    int32_t l57 = 0;
    float l58 = 100;
    int32_t l59 = 2, l60 = 2;
};
