#pragma once

#include <array>

#include "stereogen/clip/rf/SpectralFilterModule.h"
#include "stereogen/modules/filters/PhaseRotator.h"

// Modules that the generator's state keeps beside those of the chain. No setting puts them to work.
struct StGenFeatureRecord {
    explicit StGenFeatureRecord(const PhaseRotatorSettings& settings) : rotator(settings) {}

    PhaseRotator rotator;
    std::array<SpectralFilterModule, 3> spectral_filters;
};
