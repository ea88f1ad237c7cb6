#pragma once

#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/base/buffers/ScratchSet.h"

class SpectralBandFilter;
class StereoEncoder;
struct ChainBlockRecord;

// Brings the peaks that the clipper leaves of the composite back to full scale, with a smooth gain.
class PeakLevelLimiter {
public:
    // Planar channels, ScratchPool::kRowFloats apart, in place. The encoder's quadrature component gets the same gains.
    void process(ScratchSet& scratch, const ChainBlockRecord& block, float* channels, SpectralBandFilter& resampler,
                 StereoEncoder& encoder, bool use_quadrature);

    // --- Idle: no program switches these on ---
    // Each channel by itself. Oversample looks at 4 values a sample.
    void process_channels(ScratchSet& scratch, const ChainBlockRecord& block, float* channels,
                          SpectralBandFilter& resampler, bool oversample);

    float positive_scale = 1, negative_scale = 1;  // room for peaks of each polarity, factors of full scale

private:
    static constexpr int kGuardFloats = 16;

    void find_gains(const ChainBlockRecord& block, int factor, float scale, float ceiling, float* gains);
    static void smooth(float* gains, const ChainBlockRecord& block, float speed);
    float* signal() const { return work_area_.data() + kGuardFloats; }

    AlignedFloats work_area_{65536 + 2 * kGuardFloats};
};
