#pragma once

#include "stereogen/modules/filters/PhaseRotator.h"

// Modules that the generator's state keeps beside those of the chain. No setting puts them to work.
struct StGenFeatureRecord {
    explicit StGenFeatureRecord(const PhaseRotatorSettings& settings) : rotator(settings) {}

    PhaseRotator rotator;
};
