#pragma once

#include <vector>

#include "stereogen/idle/modules/stereo/StereoKinds.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"

// The band limits for interleaved stereo, in blocks or as a stream.
class StereoBandFilter : public SpectralBandFilter {
public:
    // Filters a stereo spectrum of fft_size points in place.
    void ApplyBandShape(float* stereo_spectrum) const;

    // Filters stereo samples. The spectrum is work memory with room for a stereo spectrum and holds the filtered one
    // afterwards.
    void ShapeStereo(ScratchSet& scratch, float* spectrum, const StereoFilterBlock& block);

    // For a stream that has no frames of its own. SetFftOrder allocates and starts from silence. Process then takes
    // hop() samples at a time, in place, and delays them by half a frame. A divisor, a power of two, shortens the hop
    // from half a frame: more work, and less of the errors at the ends of each frame.
    void SetFftOrder(int order, int divisor);
    int hop() const { return static_cast<int>(fade_.size()); }
    void Process(ScratchSet& scratch, std::complex<float>* samples);

private:
    std::vector<float> fade_;
    std::vector<std::complex<float>> frame_, tail_;
    std::vector<float> spectrum_;
};
