#pragma once

// Between frames of width values and planar rows that stand ScratchPool::kRowFloats apart. Frames of two hold a stereo
// pair; with one channel the pair's mean goes to the row, and the row to both.
void deinterleave_pairs(const float* interleaved, float* rows, int width, int channels, int count);
void interleave_pairs(const float* rows, float* interleaved, int width, int channels, int count);
