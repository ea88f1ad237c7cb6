#pragma once

#include <array>

#include "stereogen/clip/engine/masks/MaskAnalyser.h"

// The peaks in the spectrum of the four-band sum. When clipping turns such a peak down it masks less, so its neighbours
// between 150 Hz and 4.5 kHz have to come down with it.
class Maskers {
public:
    Maskers(const ClipContext& context, const MaskAnalyser& analyser) : context_(context), analyser_(analyser) {}

    void clear() { found_ = false; }

    // Treble is the treble_dominance of the block before the four-band clip.
    void find(const float* spectrum, float treble);

    // Does nothing while no maskers have been found in this block.
    void limit_neighbours(float* spectrum);

private:
    static constexpr int kMaxReach = 64;

    // What the maskers near a bin have lost.
    struct Loss {
        float kept = 1;       // share of the strongest one that is left
        float magnitude = 0;  // largest loss among them
    };

    void set_reach(int reach);
    Loss loss_around(int centre, float band_weight) const;

    const ClipContext& context_;
    const MaskAnalyser& analyser_;
    bool found_ = false;
    BinArray extra_mask_;  // magnitudes of the band sum
    std::array<bool, BlockFormat::kMaxBins> masker_flags_{};
    BinArray clipped_;                                 // magnitudes of the spectrum in hand
    int reach_ = 0;                                    // bins
    std::array<float, kMaxReach + 1> reach_window_{};  // by distance
};
