#pragma once

#include "stereogen/clip/engine/clippers/CeilingClipper.h"

// Finds by trial how hard the bass band must be clipped so that its deep part keeps to a share of full scale while its
// upper part may use all of it: the deep part is boosted by the inverse of that share, and the band is to lose as much
// energy as the boosted one does at full scale.
class BassLevelFit {
public:
    BassLevelFit(const ClipContext& context, CeilingClipper& clipper) : context_(context), clipper_(clipper) {}

    // Factor is the deep part's share. Levels gets a clip level for each sample, in sample units.
    void fit_bass_level(const float* bass, float factor, float* levels);

private:
    void boost_deep_bass(const float* bass, float factor);
    float find_level(const float* bass, float factor, float kept_energy_share) const;
    void flatten_long_runs(const float* bass, float level, float* levels) const;

    const ClipContext& context_;
    CeilingClipper& clipper_;
    BlockArray boosted_;
};
