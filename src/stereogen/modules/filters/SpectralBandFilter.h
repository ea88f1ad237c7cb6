#pragma once

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ModuleSettings.h"

// Band limits in the frequency domain: a low-pass with a short straight taper and a steep high-pass, both by its
// settings, and changes of length through the spectrum. The owner sets sample_rate and set_fft_order before a block.
class SpectralBandFilter : public StGenModule {
public:
    BandFilterSettings own_settings;

    // Filters frames in place. They stand ScratchPool::kRowFloats apart. The direction says whether the first comes
    // first, and turns with every call.
    void ShapeFrames(ScratchSet& scratch, float* frames, int count, bool& direction);

    // Turn 2^source_order samples into 2^destination_order samples of the same duration. Their amplitude is multiplied
    // by the ratio of the lengths, source to destination. Source and destination may be the same.
    //
    // Resample also cuts off what lies more than 12 bins above an edge; rate is the source's. ResampleRow is for longer
    // destinations and keeps all but the last bin.
    void Resample(ScratchSet& scratch, const float* source, int source_order, float* destination, int destination_order,
                  float cut_off_hz, float rate);
    void ResampleRow(ScratchSet& scratch, const float* source, int source_order, float* destination,
                     int destination_order);

protected:
    // The gains over the bins. Between taper_start and cut_off they fall in a straight line; from high_pass_bin down
    // they fall by a factor a bin.
    struct Shape {
        int taper_start, cut_off;
        float taper_gain, taper_step;
        int high_pass_bin;  // -1 without a high-pass
        float high_pass_gain, high_pass_decay;

        template <int kFloatsPerBin>
        void apply(float* spectrum, int bins) const;
    };

    Shape make_shape(bool half_bin_edge) const;

private:
    void change_length(ScratchSet& scratch, const float* source, int source_order, float* destination,
                       int destination_order, int kept_bins);
};
