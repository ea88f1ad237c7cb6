#include "stereogen/clip/engine/base/BandShapes.h"

#include "stereogen/clip/engine/base/VectorMath.h"

namespace {

struct BandBins {
    int rise_from, rise_to, fall_from, fall_to;
};

BandBins bins_of(const BlockFormat& format, BandEdges edges) {
    return {format.bin(edges.rise_from), format.bin(edges.rise_to), format.bin(edges.fall_from),
            format.bin(edges.fall_to)};
}

// Multiplies by a line that starts at one gain and would reach the other one bin behind the end.
void apply_flank(float* spectrum, int begin, int end, float from_gain, float to_gain) {
    const float step = (to_gain - from_gain) / static_cast<float>(end - begin + 1);
    for (int k = begin; k < end; ++k) vec::scale_bin(spectrum, k, from_gain + step * static_cast<float>(k - begin));
}

void cut_band(const BlockFormat& format, const float* spectrum, float* band, BandBins at, float shelf) {
    const int floats = 2 * format.bins();
    if (band != spectrum) std::copy_n(spectrum, shelf == 0 ? 2 * at.fall_to : floats, band);
    if (shelf == 0) {
        std::fill(band + 2 * at.fall_to, band + floats, 0.0f);
    } else {
        vec::scale(band + 2 * at.fall_to, shelf, floats - 2 * at.fall_to);
    }
    std::fill_n(band, 2 * at.rise_from, 0.0f);
    apply_flank(band, at.rise_from, at.rise_to, 0, 1);
    apply_flank(band, at.fall_from, at.fall_to, 1, shelf);
}

}  // namespace

void band_window(const BlockFormat& format, const float* spectrum, float* band, BandEdges edges, float shelf) {
    cut_band(format, spectrum, band, bins_of(format, edges), shelf);
}

void band_fade(const BlockFormat& format, const float* spectrum, float* band, BandEdges edges, float shelf) {
    band_window(format, spectrum, band, edges, shelf);
    format.inverse(band, band);
}

bool band_limit(const BlockFormat& format, const float* signal, float* band, BandEdges edges) {
    BandBins at = bins_of(format, edges);
    const bool dc_only = at.rise_to == 0 && at.fall_to == 1;
    if (at.rise_from == 0 && at.rise_to == 1) at.rise_to = 2;  // a flank needs two bins
    format.forward(signal, band);
    cut_band(format, band, band, at, 0);
    format.inverse(band, band);
    return dc_only;
}

void low_pass_squared(const BlockFormat& format, const float* signal, float* band, float fall_from, float fall_to) {
    format.forward(signal, band);
    band_window(format, band, band, BandEdges::below(fall_from, fall_to));
    band_fade(format, band, band, BandEdges::below(fall_from, fall_to));
}

void move_above_crossover(const BlockFormat& format, float* from, float* to, float low_hz, float high_hz, float* work) {
    const bool resolved = format.bin(high_hz) >= 2;  // else all of the signal counts as above
    band_limit(format, from, work, resolved ? BandEdges::above(low_hz, high_hz) : BandEdges{});
    vec::subtract(from, work, from, format.size());
    vec::add(to, work, to, format.size());
}

float treble_dominance(const BlockFormat& format, const float* spectrum) {
    const int low_end = std::min(format.half() - 1, format.bin(2000));
    const int high_begin = std::min(format.half() - 1, format.bin(2500));
    const float low = std::sqrt(1 + vec::energy(spectrum, 2 * low_end));
    const float high = std::sqrt(1 + vec::energy(spectrum + 2 * high_begin, 2 * (format.half() - high_begin)));
    return vec::unit((high - low) / low);
}
