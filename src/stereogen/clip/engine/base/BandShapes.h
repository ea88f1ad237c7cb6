#pragma once

#include "stereogen/clip/engine/base/BlockFormat.h"

// Bands with straight flanks, cut in the spectrum of a whole block. They have no phase shift, so a band and the rest
// add up to the block exactly. Source and destination may be the same.

// The flanks of a band in Hz; a negative frequency stands for the Nyquist bin, which no band contains.
struct BandEdges {
    float rise_from = 0, rise_to = 0;
    float fall_from = -1, fall_to = -1;

    static constexpr BandEdges below(float fall_from, float fall_to) { return {0, 0, fall_from, fall_to}; }
    static constexpr BandEdges above(float rise_from, float rise_to) { return {rise_from, rise_to, -1, -1}; }
};

// From a spectrum to a spectrum. The falling flank ends at the shelf gain, which holds from there up.
void band_window(const BlockFormat& format, const float* spectrum, float* band, BandEdges edges, float shelf = 0);

// From a spectrum to a signal.
void band_fade(const BlockFormat& format, const float* spectrum, float* band, BandEdges edges, float shelf = 0);

// From a signal to a signal. True when the band is so low that it holds nothing but DC.
bool band_limit(const BlockFormat& format, const float* signal, float* band, BandEdges edges);

// The same for a low band whose flank is the square of a straight one.
void low_pass_squared(const BlockFormat& format, const float* signal, float* band, float fall_from, float fall_to);

// Hands what one signal has above a crossover to another; their sum stays. Work takes a spectrum.
void move_above_crossover(const BlockFormat& format, float* from, float* to, float low_hz, float high_hz, float* work);

// How far the treble of a spectrum outweighs what lies below 2 kHz: 0 when it is no stronger, 1 from twice as strong.
float treble_dominance(const BlockFormat& format, const float* spectrum);
