#pragma once

#include <array>

#include "stereogen/clip/rf/SpectralFilterModule.h"
#include "stereogen/idle/modules/PhaseRotator.h"
#include "stereogen/idle/modules/TimeConstantModule.h"

// Modules that the generator's state keeps beside those of the chain. No setting puts them to work.
struct StGenFeatureRecord {
    PhaseRotatorSettings rotator_settings;
    PhaseRotator rotator{rotator_settings};
    std::array<SpectralFilterModule, 3> spectral_filters;
    std::array<TimeConstantModule, 3> time_constants;  // GetFeatures tunes the first two to the input's rate
};
