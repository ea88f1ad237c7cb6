#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"
#include "stereogen/clip/engine/masks/FrameMasks.h"

// Factors of the masks below 250 Hz, from 500 Hz to 4 kHz and above 6 kHz. They start each block at mid_im_threshold;
// the four-band clip then takes the extra allowance back where it would be heard.
struct BandGains {
    float band_gain_low = 1, mid_im_factor = 1, high_energy_factor = 1;

    void yield_to_intermodulation(float ratio);                       // see IntermodulationSums
    void yield_to_dull_treble(float high_energy, float rest_energy);  // sums of squares of the bands
};

// The magnitudes that a clipped block may have, at three resolutions. They lie a little above those of the block before
// clipping, so that whatever the clipping adds is masked by the programme itself.
class AllowedSpectrum {
public:
    explicit AllowedSpectrum(const ClipContext& context) : context_(context) {}

    BinArray spectral_mask;        // of the whole block
    FrameMasks frame_masks;        // 128 or 256 samples; no frames in short blocks
    FrameMasks short_frame_masks;  // 1024 samples; likewise
    BandGains gains;

    // Limits a band or block, given as a signal, to spectral_mask.
    void clean(float* signal) const { clean(signal, !context_.settings.mask_variant); }
    void clean(float* signal, bool keep_dc) const;

    void apply_band_gains();

    // Before some passes the peaks of spectral_mask are widened, so that a long run converges. Runs of 8, as the
    // composite clipper's are, get nothing.
    void spread_mask(int pass);

private:
    void weight_frames(FrameMasks& masks);
    void weight_block();
    void spread_peaks(int first_bin, float decay, float loss);

    const ClipContext& context_;
    BinArray gain_curve_;
};
