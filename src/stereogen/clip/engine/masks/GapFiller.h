#pragma once

#include <array>

#include "stereogen/clip/engine/base/ClipContext.h"

// Raises the narrow holes of a mask towards their neighbours, where distortion is masked anyway, but no higher than a
// floor that follows the quiet bins of the region. So noise-like treble gets room and tonal treble does not. No bin is
// ever lowered.
class GapFiller {
public:
    explicit GapFiller(const ClipContext& context) : context_(context) {}

    // For masks of 256, 1024 and 4096 points; others stay as they are. Scale is the strength.
    void fill_threshold_gaps(const BlockFormat& format, float* mask, float scale);

private:
    struct Plan {
        int start, end;  // bins
        float step;      // by which the effect fades in from bin to bin
        int margin;      // bins left out at both ends
        int reach;       // neighbours on each side that count: 1 or 3
        float max_rise;  // of a bin, as a share of its value
        float gain;      // of the floors

        int band_width(int band) const { return start / 4 + 1 + band; }
    };

    Plan plan_for(const BlockFormat& format) const;
    int measure_floors(const Plan& plan, const float* mask);  // returns the number of bands
    void cap_floors(int bands);
    void smooth_floors(int bands);
    void fill(const Plan& plan, int bands, float* mask);

    const ClipContext& context_;
    std::array<float, 64> gap_floors_{};
    BinArray floor_by_bin_, before_;
};
