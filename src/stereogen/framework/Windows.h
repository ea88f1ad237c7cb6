#pragma once

// A window of n values that rises over its first m values, is 1 and falls over its last m values.
void fade_window(float* w, int n, int m);

// squared: a raised cosine to the power of 2 over all n values. Else a rise and a fall over c values each with ones
// between; a fall and the next rise add up to 1.
void crossfade_window(float* w, int n, int c, bool squared);
