#include "stereogen/base/buffers/EdgeWeights.h"

#include <algorithm>

namespace {

void copy_weighted(float* destination, const float* source, const float* weights, int begin, int end) {
    for (int i = begin; i < end; ++i) destination[i] = source[i] * weights[i];
}

void copy_tail(float* destination, const float* source, int total, int edge, bool weighted, const float* weights) {
    if (edge < total - edge) std::copy(source + edge, source + total - edge, destination + edge);
    if (weighted) {
        copy_weighted(destination, source, weights, total - edge, total);
    } else {
        std::copy(source + total - edge, source + total, destination + total - edge);
    }
}

}  // namespace

void copy_with_edge_weights(float* destination, const float* source, int total, int edge, bool weight_head,
                            bool weight_tail, const float* weights) {
    if (weight_head) {
        copy_weighted(destination, source, weights, 0, edge);
    } else {
        std::copy_n(source, edge, destination);
    }
    copy_tail(destination, source, total, edge, weight_tail, weights);
}

void overlap_add_with_edge_weights(const float* source, float* destination, int total, int edge, bool add_head,
                                   bool weight_tail, const float* weights) {
    if (add_head) {
        for (int i = 0; i < edge; ++i) destination[i] += source[i] * weights[i];
    } else {
        std::copy_n(source, edge, destination);
    }
    copy_tail(destination, source, total, edge, weight_tail, weights);
}
