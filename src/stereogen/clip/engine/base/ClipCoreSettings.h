#pragma once

#include <algorithm>

#include "stereogen/settings/GeneratorClipSettings.h"

// Settings of one clip engine: the final clipper's, as Clip has adjusted them for the block.
struct ClipCoreSettings : GeneratorClipSettings {
    float top_frequency = 100000;   // Hz; nothing is allowed above
    float mid_im_threshold = 1.5f;  // what the band gains start from in every block
    float midbass_level = 1;        // also that of all bands together

    // --- Idle: no program sets these, so their defaults hold ---
    float ceiling_positive = 1, ceiling_negative = 1;  // factors of the ceiling for each polarity
    float preclip_threshold = 1;
    bool mask_variant = false;        // limit DC too
    int frame_order = 8;              // of the short clean-up frames: 7 or 8
    int short_frame_passes = 2;       // passes below this number are also cleaned in 1024-point frames
    bool plain_magnitudes = false;    // maskers are picked from the unweighted spectrum
    bool final_pass_boost = true;     // the last two clean-ups allow more
    bool crossfade_low_band = false;  // soft passes keep their clipped deep bass
    bool light_mode = false;          // less effort
    bool stop_before_passes = false;  // ChannelClipper leaves the passes to the composite clipper
    bool adaptive_clip = false;       // the passes ride a smooth gain instead of clipping
    bool skip_bass_bands = false;     // the four-band clip leaves bass and mid-bass alone
    bool separate_bass_clip = false;  // a plain two-band clip in place of the pre-clip
    int trial_mode = 0;               // rounds of the low-band splice
    bool trial_mode_alt = false;      // three rounds instead of two

    // Long runs clip with overshoot memory, short ones by folding back.
    bool memory_clip() const { return extra_passes >= 6; }

    // Short runs are meant to be cheap, and begin at a lower rate.
    int passes_at_lower_rate() const {
        constexpr int kByExtraPasses[] = {1, 2, 3, 3, 4, 4, 0};
        return kByExtraPasses[std::clamp(extra_passes, 0, 6)];
    }

    int trial_count() const { return trial_mode == 2 && trial_mode_alt ? 3 : trial_mode; }
};
