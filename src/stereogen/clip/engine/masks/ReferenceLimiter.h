#pragma once

#include <optional>

#include "stereogen/clip/engine/masks/FrameMasks.h"
#include "stereogen/clip/engine/masks/MaskLimit.h"

// Takes out of a processed block what its spectrum has more than a clean reference of it. Needs no clip engine.
class ReferenceLimiter {
public:
    struct Options {
        int frame_order = 8;                              // the frames overlap by half
        float level_1 = 1, level_block = 1, level_2 = 1;  // factors of the reference: frames, block, frames again
        bool analyse = true;                              // off: the frame masks of the last call still hold

        // --- Idle: no program switches these on ---
        bool single_pass = false;  // stop after the first pass, whose masks are then not widened
        std::optional<PartialLimit> first_pass_part;
    };

    // For blocks of 1024 samples and more.
    void spectral_limit_long(const BlockFormat& format, float* audio, const float* reference, const Options& options);

    // --- Idle: no program switches these on ---
    // One limit on the spectrum of the whole block. Samples that come out absurd or as NaN become 0.
    void spectral_limit_short(const BlockFormat& format, float* audio, const float* reference, float level,
                              PartialLimit part);

private:
    void build_masks(const float* reference, bool widen);
    void limit_frames(const float* input, float* output, float level, std::optional<PartialLimit> part);

    FrameMasks masks_;
    BlockArray limited_, reference_spectrum_;
    BinArray magnitudes_;
};
