#pragma once

#include <array>

#include "stereogen/base/Remembered.h"

// Peaks of the deep bass in the previous block, in sample units.
struct DeepBassPeaks {
    float larger = 1, smaller = 1;  // of the two polarities
};

// How far a band has lately exceeded its ceiling; see ExcessEnvelope.
struct ExcessHistory {
    static constexpr int kGroupSamples = 8;  // one value stands for so many samples
    static constexpr int kRingSamples = 19200;

    std::array<float, 512> excess_ring{};      // of the last block, by group
    std::array<float, 512> excess_sum_ring{};  // the same before its overlap is normalised
    std::array<float, kRingSamples> release_ring{};
    std::array<float, 4> release_followers{};
    int release_position = 0;
};

struct BassHistory {
    ExcessHistory excess;
    std::array<float, 32> bass_rms_history{};  // of the last blocks
    int bass_rms_index = 0;
};

// Release level of each adaptive clip of the previous block, in the order in which they ran.
using AdaptiveHistory = std::array<float, 64>;

// All that the clip engine of one channel carries from block to block. The engines of all slots share it; nothing else
// in an engine influences a later block.
struct ClipCoreMemory {
    Remembered<DeepBassPeaks> deep_bass_peaks;
    Remembered<BassHistory> bass;

    // --- Idle: no program switches these on ---
    Remembered<ExcessHistory> midbass_lows;
    Remembered<float> mid_im_memory{1.0f};  // level factor of the mid band
    Remembered<AdaptiveHistory> adaptive_history;
};
