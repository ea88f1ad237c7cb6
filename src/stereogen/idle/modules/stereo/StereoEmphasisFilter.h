#pragma once

#include <vector>

#include "stereogen/idle/modules/stereo/StereoKinds.h"
#include "stereogen/modules/filters/EmphasisFilter.h"

struct ChainBlockRecord;

// The emphasis for interleaved stereo.
class StereoEmphasisFilter : public EmphasisFilter4k {
public:
    using EmphasisFilter4k::EmphasisFilter4k;
    void Reset() override;

    // Brings the response up to date and filters a stereo spectrum of fft_size points in place.
    void apply_response(float* stereo_spectrum, const EqCurve* curve = nullptr);

    // Filters the stereo samples of a block. The spectrum is work memory with room for a stereo spectrum and holds the
    // filtered one afterwards.
    void process_stereo(ScratchSet& scratch, const ChainBlockRecord& record, float* spectrum,
                        const StereoFilterBlock& block, const EqCurve* curve = nullptr);

    float peak_control = 0;  // 0 to 1: by how much a channel may be lowered when a few lines dominate 300 to 1500 Hz

private:
    float peak_gain(const std::complex<float>* channel);

    std::vector<float> magnitudes_ = std::vector<float>(2048);
};
