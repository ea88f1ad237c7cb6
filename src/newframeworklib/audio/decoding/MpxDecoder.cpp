#include "newframeworklib/audio/decoding/MpxDecoder.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <numeric>
#include <span>

#include "nfcommonlib/audio/samples/SampleScale.h"

namespace {

constexpr double kCutOffHz = 16500;
constexpr double kFullModulation = 0.96875;  // of full scale

// Hamming window, with an even number of taps.
void DesignLowPass(std::span<float> taps, double cyclesPerSample, double gain) {
    constexpr double kTwoPi = 2 * std::numbers::pi;
    const double span = static_cast<double>(taps.size() - 1);
    for (size_t i = 0; i < taps.size(); ++i) {
        const double fromMiddle = static_cast<double>(i) - span / 2;
        const double window = 0.54 + 0.46 * std::cos(kTwoPi * fromMiddle / span);
        taps[i] = static_cast<float>(window * std::sin(kTwoPi * cyclesPerSample * fromMiddle) / fromMiddle);
    }
    const auto scale = static_cast<float>(gain / std::accumulate(taps.begin(), taps.end(), 0.0));
    for (float& tap : taps) tap *= scale;
}

// Sums in lanes, which the compiler may then keep in vector registers.
template <size_t Length>
float Convolve(const std::array<float, Length>& taps, const float* samples) {
    constexpr size_t kLanes = 8;
    static_assert(Length % kLanes == 0);
    std::array<float, kLanes> sums{};
    for (size_t i = 0; i < Length; i += kLanes) {
#pragma GCC unroll kLanes
        for (size_t lane = 0; lane < kLanes; ++lane) sums[lane] += taps[i + lane] * samples[i + lane];
    }
    return std::accumulate(sums.begin(), sums.end(), 0.0f);
}

}  // namespace

void CMpxDecoder::Reset(int compositeRate, bool is24Bit) {
    compositeRate_ = compositeRate;
    pilot_.Reset(compositeRate, SampleFullScale(is24Bit));
    DesignLowPass(lowPass_, kCutOffHz / compositeRate, 1 / kFullModulation);
    left_ = right_ = {};
    leftOver_ = 0;
}

void CMpxDecoder::SetDeEmphasis(int microseconds) {
    left_.deEmphasis.Set(microseconds, compositeRate_);
    right_.deEmphasis.Set(microseconds, compositeRate_);
}

int CMpxDecoder::Process(const int32_t* composite, int samples, int32_t* left, int32_t* right) {
    int frames = 0;
    for (int done = 0; done < samples; done += kPieceSamples) {
        frames +=
            ProcessPiece(composite + done, std::min(samples - done, kPieceSamples), left + frames, right + frames);
    }
    return frames;
}

int CMpxDecoder::ProcessPiece(const int32_t* composite, int samples, int32_t* left, int32_t* right) {
    for (int i = 0; i < samples; ++i) {
        const auto sum = static_cast<float>(composite[i]);
        const float difference = 2 * sum * pilot_.Follow(sum);
        left_.samples[kTaps + i] = left_.deEmphasis.Process(sum + difference);
        right_.samples[kTaps + i] = right_.deEmphasis.Process(sum - difference);
    }
    Decimate(left_, samples, left);
    Decimate(right_, samples, right);
    const int frames = (leftOver_ + samples) / kDecimation;
    leftOver_ = (leftOver_ + samples) % kDecimation;
    return frames;
}

void CMpxDecoder::Decimate(Side& side, int samples, int32_t* output) const {
    for (int taken = kDecimation - leftOver_; taken <= samples; taken += kDecimation) {
        *output++ = SaturateToSample(Convolve(lowPass_, &side.samples[taken]));
    }
    std::copy_n(side.samples.begin() + samples, kTaps, side.samples.begin());
}
