#pragma once

#include <complex>
#include <span>

#include "stereogen/settings/ChainIdleSettings.h"

// --- Idle: no program switches these on ---

// Means over a block's spectrum, each from 0 to 1.
struct ImageMeasures {
    float decorrelation = 0;  // of the input
    float mid_loss = 0;       // what a mono receiver loses of the output
    float level_difference_in = 0, level_difference_out = 0;
};

// Changes the stereo image bin by bin: pulls the phases of left and right together, makes the bass mono, spreads or
// evens out their levels, turns the right channel, and widens or narrows the whole. The spans hold the bins from 0 Hz
// to the last but one.
ImageMeasures shape_image(const MultipathSettings& settings, float bin_hz, std::span<std::complex<float>> left,
                          std::span<std::complex<float>> right);
