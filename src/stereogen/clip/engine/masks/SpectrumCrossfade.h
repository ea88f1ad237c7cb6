#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// A range of frequencies over which one spectrum gives way to another.
struct FadeRange {
    float from_hz = 0, to_hz = 0;
};

// Gives a clipped spectrum its unclipped bins back, except where the distortion is wanted: above the range `clipped`,
// and below the range `low`.
void crossfade_spectrum(const ClipContext& context, const float* unclipped, float* spectrum, FadeRange clipped,
                        FadeRange low = {});

// --- Idle: no program switches these on ---
// With this prepass_fade_mode the ranges don't count, and the distortion stays in those regions above 5.5 kHz where the
// programme itself is loud.
inline constexpr int kFadeByEnergy = 3;
void fade_by_energy(const BlockFormat& format, const float* unclipped, float* spectrum);
