#pragma once

#include <algorithm>
#include <array>

#include "stereogen/base/buffers/AlignedFloats.h"
#include "stereogen/base/windows/FftSpecTable.h"

// Length and rate of a block or frame of one channel, and its transforms. A spectrum has bins() pairs of real and
// imaginary part; source and destination may be the same.
struct BlockFormat {
    static constexpr int kMaxSize = 4096;
    static constexpr int kMaxBins = kMaxSize / 2 + 1;

    int order = 12;
    float sample_rate = 38400;  // Hz

    int size() const { return 1 << order; }
    int half() const { return size() / 2; }  // number of the Nyquist bin
    int bins() const { return half() + 1; }
    float bin_hz() const { return sample_rate / static_cast<float>(size()); }

    double position(float hz) const { return static_cast<double>(hz) * size() / sample_rate; }  // in bins
    int bin(float hz) const { return hz < 0 ? half() : std::min(half(), static_cast<int>(position(hz))); }
    int nearest_bin(float hz) const { return std::min(half(), static_cast<int>(position(hz) + 0.5)); }

    void forward(const float* signal, float* spectrum) const { fft_forward(signal, spectrum, order); }
    void inverse(const float* spectrum, float* signal) const { fft_inverse(spectrum, signal, order); }
};

// Memory that is used as a plain array. Made when the engine is built, never on an audio thread.
template <int kFloats>
class FloatArray {
public:
    operator float*() { return floats_.data(); }
    operator const float*() const { return floats_.data(); }

private:
    AlignedFloats floats_{kFloats};
};

using BlockArray = FloatArray<BlockFormat::kMaxSize + 2>;            // a block or its spectrum
using OversampledArray = FloatArray<4 * BlockFormat::kMaxSize + 2>;  // the same at four times the rate
using BinArray = FloatArray<BlockFormat::kMaxBins>;                  // one value for each bin

// The same signal of left and right.
using ChannelPair = std::array<float*, 2>;
