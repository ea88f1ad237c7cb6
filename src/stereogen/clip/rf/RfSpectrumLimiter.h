#pragma once

#include <array>

#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/clip/rf/SpectralFilterModule.h"

class StereoEncoder;
struct ChainBlockRecord;
struct GeneratorClipSettings;

// The last resort behind the clipper: lowers the programme, with a slow gain, where the RF spectrum would still exceed
// its mask. It measures the composite as it will be sent, joined with the block before, so one object serves all blocks
// in their order.
class RfSpectrumLimiter {
public:
    RfSpectrumLimiter();

    // Two planar channels, ScratchPool::kRowFloats apart, in place.
    void limit_rf_spectrum(const GeneratorClipSettings& settings, const ChainBlockRecord& block, float* channels,
                           StereoEncoder& encoder, bool use_quadrature);

private:
    static constexpr int kRingSamples = 65536;

    void join(const ChainBlockRecord& block);
    void hold_excess(int count);
    float& ring(int offset) const { return ring_[(ring_position_ + offset) & (kRingSamples - 1)]; }

    SpectralFilterModule spectrum_mask_;
    RfExcess excess_;
    AlignedFloats composite_{65536 + 32}, right_{16384 + 32};
    AlignedFloats deviation_curve_{65536};  // all 1: the joined composite has no window
    AlignedFloats ring_{kRingSamples};      // the composite at 4 times the base rate
    int ring_position_ = 0;                 // where the block begins
    std::array<float, 4096> hold_{};
};
