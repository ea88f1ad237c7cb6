#pragma once

#include <algorithm>

// Clipping sample by sample against a ceiling that varies over the block.

// Factors of the ceiling for each polarity, both positive.
struct ClipLimits {
    float positive, negative;
};

void clamp_1x(float* signal, const float* ceiling, int count, ClipLimits limits);
void clip_copy_1x(const float* signal, float* clipped, const float* ceiling, int count, ClipLimits limits);

// Clips, and notes in memory how much each sample lost.
void hard_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory);

// For later rounds: a sample that is over again shows which share of its last cut the clean-up gave back, and is cut
// deeper by as much as will come back this time. Cap, below 1, is the largest share reckoned with.
void knee_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory, float cap);

inline float knee_cap(float progress) {
    return std::min(0.875f, 0.5f + progress);
}
