#pragma once

#include <vector>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/modules/base/StereoKinds.h"
#include "stereogen/settings/ModuleSettings.h"

// Band limits in the frequency domain: a low-pass with a short straight taper and a steep high-pass, both from the
// settings, and changes of length through the spectrum. The owner sets sample_rate and set_fft_order before a block.
class SpectralBandFilter : public StGenModule {
public:
    SpectralBandFilter() : settings_(own_settings) {}
    explicit SpectralBandFilter(const BandFilterSettings& settings) : settings_(settings) {}

    BandFilterSettings own_settings;  // count when no others were given

    // Filters frames in place. They stand ScratchPool::kRowFloats apart. The direction says whether the first comes
    // first, and turns with every call.
    void ShapeFrames(ScratchSet& scratch, float* frames, int count, bool& direction);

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

    // Turn 2^source_order samples into 2^destination_order samples of the same duration. Their amplitude is multiplied
    // by the ratio of the lengths, source to destination. Source and destination may be the same.
    //
    // Resample also cuts off what lies more than 12 bins above an edge; rate is the source's. ResampleRow is for longer
    // destinations and keeps all but the last bin.
    void Resample(ScratchSet& scratch, const float* source, int source_order, float* destination, int destination_order,
                  float cut_off_hz, float rate);
    void ResampleRow(ScratchSet& scratch, const float* source, int source_order, float* destination,
                     int destination_order);

private:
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
    void change_length(ScratchSet& scratch, const float* source, int source_order, float* destination,
                       int destination_order, int kept_bins);

    const BandFilterSettings& settings_;

    // Of the stream.
    std::vector<std::complex<float>> frame_, tail_;
    std::vector<float> fade_, spectrum_;
};
