#pragma once

#include <cmath>

// The plain loops of the clippers, over blocks of samples and over spectra (pairs of real and imaginary part).
// An output may be the same array as an input.
namespace vec {

// Added to magnitudes that are divided by.
inline constexpr float kTiny = 1e-8f;

// Unlike std::min and std::max these take values, which lets the compiler vectorise around them. With a NaN in either
// place they return the second argument.
inline float lesser(float a, float b) {
    return a < b ? a : b;
}
inline float greater(float a, float b) {
    return a > b ? a : b;
}
inline float bounded(float x, float low, float high) {  // NaN gives low
    return lesser(greater(x, low), high);
}
inline float unit(float x) {
    return bounded(x, 0, 1);
}
inline float mix(float from, float to, float share) {
    return from + (to - from) * share;
}
inline int round_up_to_8(int count) {
    return (count + 7) & ~7;
}
inline float power(const float* spectrum, int bin) {
    return spectrum[2 * bin] * spectrum[2 * bin] + spectrum[2 * bin + 1] * spectrum[2 * bin + 1];
}
inline float magnitude(const float* spectrum, int bin) {
    return std::sqrt(power(spectrum, bin));
}
inline void scale_bin(float* spectrum, int bin, float gain) {
    spectrum[2 * bin] *= gain;
    spectrum[2 * bin + 1] *= gain;
}
inline void mix_bin(float* spectrum, const float* other, int bin, float other_share) {
    spectrum[2 * bin] = mix(spectrum[2 * bin], other[2 * bin], other_share);
    spectrum[2 * bin + 1] = mix(spectrum[2 * bin + 1], other[2 * bin + 1], other_share);
}

// Folds term(0) to term(count - 1) in several lanes side by side. The compiler may not reorder a plain loop like that.
template <class Term, class Combine>
[[gnu::always_inline]] inline float fold(int count, float start, Term term, Combine combine) {
    constexpr int kLanes = 16;
    float lanes[kLanes];
    for (float& lane : lanes) lane = start;
    int i = 0;
    for (; i + kLanes <= count; i += kLanes) {
#pragma GCC unroll 1
        for (int lane = 0; lane < kLanes; ++lane) lanes[lane] = combine(lanes[lane], term(i + lane));
    }
    float result = start;
    for (; i < count; ++i) result = combine(result, term(i));
    for (const float lane : lanes) result = combine(result, lane);
    return result;
}

template <class Term>
[[gnu::always_inline]] inline float sum_of(int count, Term term) {
    return fold(count, 0, term, [](float a, float b) { return a + b; });
}

template <class Term>
[[gnu::always_inline]] inline float largest_of(int count, float at_least, Term term) {
    return fold(count, at_least, term, [](float largest, float x) { return greater(x, largest); });
}

void add(const float* a, const float* b, float* sum, int count);
void subtract(const float* a, const float* b, float* difference, int count);
void multiply(float* values, const float* gains, int count);
void scale(float* values, float gain, int count);
void mix(float* values, const float* other, float other_share, int count);

float sum(const float* values, int count);
float energy(const float* values, int count);   // sum of squares
float largest(const float* values, int count);  // at least 0

void magnitudes(const float* spectrum, float* out, int bins);

}  // namespace vec
