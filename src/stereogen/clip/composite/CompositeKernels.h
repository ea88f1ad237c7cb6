#pragma once

// The sample-level clips of the composite clipper. All work in place.

// An oversampled signal and its limits: one for each row of samples, which is a sample of the base rate.
struct ClipRows {
    float* samples;
    const float* limits;
    float scale;  // of the limits
    int rows;
    int row_length;  // 4, 8 or 16
};

void clip_hard(const ClipRows& signal);

// Also notes for each sample how much was cut off, which starts the memory of clip_compensating.
void clip_hard_residual(const ClipRows& signal, float* memory);

// The filter behind a clip lets a part of each peak grow back. That part is estimated from the last correction of the
// same sample, up to the cap (below 1), and taken off in advance.
void clip_compensating(const ClipRows& signal, float* memory, float cap);

// Takes off a fraction of each overshoot; above 1 it pulls the sample under the limit, but never across zero.
void clip_partial(const ClipRows& signal, float fraction);
