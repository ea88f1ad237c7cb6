#include <algorithm>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/base/windows/Windows.h"
#include "stereogen/encoder/StereoEncoder.h"

void StereoEncoder::prepare_halves() {
    constexpr int kChainFactor = 4;  // rate of the composite over the chain's
    for (const auto table : {&Carriers::pilot_rds, &Carriers::in_phase, &Carriers::quadrature}) {
        std::copy_n((whole_.*table).data(), fft_size, (half_.*table).data());
        fade_half_ends((half_.*table).data(), fft_size, fft_order, settings.shapes_sidebands, kChainFactor);
    }
}

void StereoEncoder::FilterQuadratureOverlap(Remembered<QuadratureTail>& remembered_tail, BlockTurn turn) {
    if (quad_used) low_pass_quadrature(segment(3, fft_size));
    const WindowMasks& masks = *block_->window_masks;
    const int overlap = block_->overlap_count, tail = fft_size - overlap;
    std::copy_n(quadrature_.data(), fft_size, quadrature_out_.data());
    const auto last_tail = remembered_tail.visit(turn);
    for (int i = 0; i < overlap; ++i) {
        quadrature_out_[i] =
            (*last_tail)[i] * masks.shape_over_window[tail + i] + quadrature_[i] * masks.shape_over_window[i];
    }
    for (int i = 0; i < overlap; ++i) {
        (*last_tail)[i] = quadrature_[tail + i];
        quadrature_out_[tail + i] = quadrature_[tail + i] * masks.inv_window[tail + i];
    }
}
