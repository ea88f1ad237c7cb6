#include "stereogen/clip/engine/base/FrameGrid.h"

#include <cmath>

#include "stereogen/base/buffers/EdgeWeights.h"
#include "stereogen/base/windows/Windows.h"

void FrameGrid::configure(const BlockFormat& block, int frame_order, int overlap) {
    const bool changed = frame_order != format_.order || overlap != overlap_;
    format_ = {frame_order, block.sample_rate};
    overlap_ = overlap;
    count_ = block.size() < format_.size() ? 0 : (block.size() - format_.size()) / hop() + 1;
    if (!changed) return;
    crossfade_window(window_, format_.size(), overlap, false);
    for (int i = 0; i < format_.size(); ++i) window_[i] = std::sqrt(window_[i]);
}

void FrameGrid::cut(const float* block, int frame, float* samples) const {
    copy_with_edge_weights(samples, block + frame * hop(), format_.size(), overlap_, frame > 0, frame < count_ - 1,
                           window_);
}

void FrameGrid::analyse(const float* block, int frame, float* spectrum) const {
    cut(block, frame, spectrum);
    format_.forward(spectrum, spectrum);
}

void FrameGrid::synthesise(float* spectrum, int frame, float* block) const {
    format_.inverse(spectrum, spectrum);
    overlap_add_with_edge_weights(spectrum, block + frame * hop(), format_.size(), overlap_, frame > 0,
                                  frame < count_ - 1, window_);
}
