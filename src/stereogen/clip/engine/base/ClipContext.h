#pragma once

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/clip/engine/base/BlockFormat.h"
#include "stereogen/clip/engine/base/ClipCoreMemory.h"
#include "stereogen/clip/engine/base/ClipCoreSettings.h"

// A sample of this size times the ceiling is at 100 %. At r times the rate signals have 1 / r of their amplitude.
inline constexpr float kClipFullScale = 32768;

// What all pieces of one clip engine know about the block in hand.
struct ClipContext {
    const ClipCoreSettings& settings;

    BlockFormat format;
    const ChainBlockRecord* block_record = nullptr;
    ClipCoreMemory* memory = nullptr;

    // By sample. Blocks arrive windowed, so the window is their ceiling.
    const float* ceiling = nullptr;
    const float* bass_weight = nullptr;    // undoes the window
    const float* excess_weight = nullptr;  // synthesis weight
    const float* excess_gain = nullptr;    // normalises the overlapped end of the block

    // By bin; null counts as all zeros.
    const float* high_frequency_edge = nullptr;  // extra distortion that the operator allows; 1 doubles it
    const float* mid_weights = nullptr;  // 1 in the mids, less for bass and pre-emphasised highs; for prioritize_mids
};
