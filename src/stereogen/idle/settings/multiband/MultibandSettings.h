#pragma once

#include <array>
#include <memory>

#include "stereogen/idle/settings/multiband/BandSplitSet.h"

// The settings of the chain's multiband and single-band dynamics. None of these stages has a module behind it; one that
// is switched on only makes the chain keep a copy of its input.
struct MultibandSettings {
    enum Set { kBass, kThreeBandBass, kSingleBand, kFiveBands, kSevenBands, kNineBands, kWide, kSets };

    MultibandSettings();

    static std::shared_ptr<const MultibandSettings> defaults();  // one for the process

    bool wants_incoming_copy() const {
        return sets[kBass].on || sets[kThreeBandBass].on || sets[kFiveBands].on || sets[kSevenBands].on;
    }

    std::array<BandSplitSet, kSets> sets;
    std::array<BandSplitSet::Band, 5> single_bands;
    BandLimitControl burst_limit;  // on the second core of the set kSingleBand
};
