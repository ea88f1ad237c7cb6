#pragma once

#include "stereogen/settings/ChainSettings.h"

// What the engine sets until somebody changes a control: the defaults of its parameters, which the generator doesn't
// know. GeneratorParametersTest.cpp compares the two.
inline void SetAsTheEngine(ChainSettings& chain) {
    chain.pre_emphasis.mode = EmphasisSettings::k50us;
    chain.clip.protection_threshold = 0.794f;
    chain.clip.clip_threshold = 0.891f;
    chain.clip.punch_duration = 0.0363f;
    chain.clip.bass_shape_strength = 0.5f;
    chain.clip.bass_shape_frequency = 158.5f;
}
