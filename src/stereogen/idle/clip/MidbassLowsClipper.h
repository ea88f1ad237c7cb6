#pragma once

#include "stereogen/clip/engine/bands/ExcessEnvelope.h"
#include "stereogen/clip/engine/masks/AllowedSpectrum.h"

// Idle: a first clip of the deep bass, while it is still part of the mid-bass band. New bass hits pass it.
class MidbassLowsClipper {
public:
    MidbassLowsClipper(const ClipContext& context, const AllowedSpectrum& masks)
        : context_(context), masks_(masks), envelope_(context) {}

    void preclip_midbass_lows(float* midbass, float bass_factor);

private:
    void cut_lows(const float* midbass, float level);
    void clip_lows(float level, bool first_pass);

    const ClipContext& context_;
    const AllowedSpectrum& masks_;
    ExcessEnvelope envelope_;
    BlockArray lows_, unclipped_spectrum_, correction_;
};
