#pragma once

// A window of n values that rises over its first m values, is 1 and falls over its last m values.
void fade_window(float* w, int n, int m);

// squared: a raised cosine to the power of 2 over all n values. Else a rise and a fall over c values each with ones
// between; a fall and the next rise add up to 1.
void crossfade_window(float* w, int n, int c, bool squared);

// For blocks that two threads transform in halves. Transforms are circular, so the head of the n values is led over
// into what follows the middle, and the tail into what comes before it: then each half continues into itself. The fades
// are made for a block of 2^order samples, oversampled or not; wide ones go with sideband shaping.
struct HalfEndFade {
    int length, plateau;  // samples of the base rate: all of the fade, and its start where the other half stands alone
};
HalfEndFade half_end_fade(int order, bool wide);
void fade_half_ends(float* w, int n, int order, bool wide, int oversampling);
