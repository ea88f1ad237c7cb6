#pragma once

#include <complex>

#include "stereogen/modules/base/StGenModule.h"

class ScratchPool;

// Gives a limited stereo block the spectrum of its unlimited reference back, as far as that is safe: a bin that has
// grown is brought down to the reference, and one that has lost more than half is raised, by a factor of 3 at most.
// Phases stay.
class Loudness2 : public StGenModule {
public:
    // Blocks of 2^fft_order stereo samples; out may be either of the others.
    void compStep(ScratchSet& scratch, ScratchPool& pool, const std::complex<float>* processed,
                  const std::complex<float>* reference, std::complex<float>* out);

private:
    // One channel's bins within a stereo spectrum.
    float raising_share(const float* bins) const;
    void correct(float* bins, const float* reference_bins) const;
};
