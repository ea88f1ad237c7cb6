#pragma once

#include <vector>

#include "glisseo/equaliser/ParametricEQ.h"

// One equaliser section for each of several channels, all with the same curve.
struct CBiQuadMC {
    explicit CBiQuadMC(int channelCount) : channels(static_cast<size_t>(channelCount)) {}

    void Design(int kind, double gainDb, double frequency, double sampleRate, double bandwidth) {
        for (CBiQuad& channel : channels) channel.Design(kind, gainDb, frequency, sampleRate, bandwidth);
    }

    std::vector<CBiQuad> channels;
};
