#pragma once

#include "stereogen/clip/engine/bands/ClipBands.h"
#include "stereogen/clip/engine/clippers/CeilingClipper.h"

// Sums of magnitudes between 1 and 3 kHz. Those of several channels may be added.
struct IntermodulationSums {
    float clean = 0;                            // the mid band as it is
    float alone = 0, together = 0;              // clipped without and with the bass
    float added_alone = 0, added_together = 0;  // what each has more than the clean band, bin by bin

    IntermodulationSums& operator+=(const IntermodulationSums& other);

    // Distortion for a given loss of level, with the bass against without: about 1 when the bass does no harm.
    float ratio() const;
};

// Finds by two trial clips how much the clipped bass would modulate the mid band.
class IntermodulationMeter {
public:
    // In sample units.
    struct BassLoad {
        float mean = 0;  // magnitude relative to the ceiling
        float peak = 0;
    };

    IntermodulationMeter(const ClipContext& context, CeilingClipper& clipper, const ClipBands& bands)
        : context_(context), clipper_(clipper), bands_(bands) {}

    BassLoad bass_load() const;
    IntermodulationSums measure(BassLoad load);

private:
    const ClipContext& context_;
    CeilingClipper& clipper_;
    const ClipBands& bands_;
    BlockArray clean_, alone_, together_;
};
