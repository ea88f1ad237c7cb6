#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// A range of frequencies over which one spectrum gives way to another.
struct FadeRange {
    float from_hz = 0, to_hz = 0;
};

// Gives a clipped spectrum its unclipped bins back, except where the distortion is wanted: above the range `clipped`,
// and with crossfade_low_band also below the range `low`. With prepass_fade_mode 3 the ranges don't count, and the
// distortion stays in those regions above 5.5 kHz where the programme itself is loud.
void crossfade_spectrum(const ClipContext& context, const float* unclipped, float* spectrum, FadeRange clipped,
                        FadeRange low = {});
