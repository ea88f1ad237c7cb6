#pragma once

// Copies total samples. The first and last edge samples are multiplied by the weights (indexed like the samples) where
// asked for; where head and tail overlap, the tail counts.
void copy_with_edge_weights(float* destination, const float* source, int total, int edge, bool weight_head,
                            bool weight_tail, const float* weights);

// The same, but the weighted head is added to what the destination holds. Mind the order of the arguments.
void overlap_add_with_edge_weights(const float* source, float* destination, int total, int edge, bool add_head,
                                   bool weight_tail, const float* weights);
