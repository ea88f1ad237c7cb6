#pragma once

#include "stereogen/modules/base/StGenModule.h"

class SpectralBandFilter;
class StereoEncoder;
struct ChainBlockRecord;

// Brings peaks back to full scale with a smooth gain: those of each channel, or those of the composite made of them.
class PeakLevelLimiter : public StGenModule {
public:
    void Reset() override { positive_scale = negative_scale = 1; }

    // Planar channels, ScratchPool::kRowFloats apart, in place. The composite mode needs the encoder, whose quadrature
    // component gets the same gains. Nothing depends on the frequency.
    void process(ScratchSet& scratch, const ChainBlockRecord& block, float* channels, SpectralBandFilter& resampler,
                 int count, bool composite, StereoEncoder* encoder, bool& direction, float frequency_hz);

    bool oversample = false;   // per channel: look at 4 values a sample
    float positive_scale = 1;  // room for positive and negative peaks, factors of full scale
    float negative_scale = 1;
    bool rotate_flag = false;  // use the quadrature component

private:
    static constexpr int kGuardFloats = 16;

    void find_gains(const ChainBlockRecord& block, int factor, float scale, float ceiling, float* gains);
    float* signal() const { return work_area_.data() + kGuardFloats; }

    AlignedFloats work_area_{65536 + 2 * kGuardFloats};
};
