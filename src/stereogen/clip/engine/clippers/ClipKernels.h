#pragma once

// Clipping sample by sample against a ceiling that varies over the block. The ceiling has one value for each sample of
// the base rate; the number in a kernel's name says how many samples share it. Counts are in ceiling values.

// Factors of the ceiling for each polarity, both positive.
struct ClipLimits {
    float positive, negative;
};

void clamp_1x(float* signal, const float* ceiling, int count, ClipLimits limits);
void clip_copy_1x(const float* signal, float* clipped, const float* ceiling, int count, ClipLimits limits);
void clip_2x(float* signal, const float* ceiling, int count, ClipLimits limits);
void clip_4x(float* signal, const float* ceiling, int count, ClipLimits limits);

// Mirrors what exceeds level times the ceiling back below it, but not below floor times the ceiling. The clean-up that
// follows restores part of each peak, and this leaves room for it.
void foldback_clip_1x(float* signal, const float* ceiling, int count, float level, float floor);
void foldback_clip_2x(float* signal, const float* ceiling, int count, float level, float floor);

// Clips, and notes in memory how much each sample lost.
void hard_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory);
void hard_clip_4x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory);

// For later rounds: a sample that is over again shows which share of its last cut the clean-up gave back, and is cut
// deeper by as much as will come back this time. Cap, below 1, is the largest share reckoned with.
void knee_clip_1x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory, float cap);
void knee_clip_4x(float* signal, const float* ceiling, int count, ClipLimits limits, float* memory, float cap);
