#pragma once

// Limiting in the spectrum: bins that are too strong are turned down and keep their phase. A mask holds the allowed
// magnitude, one value for each bin.

// With keep_dc the real part of bin 0 stays as it is.
void limit_to_mask(float* spectrum, const float* mask, int bins, float scale, bool keep_dc);

// A limit that acts on some bins only and takes no more than a set magnitude off any of them.
struct PartialLimit {
    int first, last;  // bins
    float floor;      // the most that a bin may lose
};
void limit_to_mask(float* spectrum, const float* mask, float scale, PartialLimit part);

// The mask is the magnitude of another spectrum.
void limit_to_reference(float* spectrum, const float* reference, int bins, float scale);
