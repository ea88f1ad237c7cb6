#include "newframeworklib/audio/decoding/MpxDecoder.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <numeric>
#include <span>

#include "nfcommonlib/audio/samples/SampleScale.h"
#include "platform/signal/TargetClones.h"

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

using Lanes = float __attribute__((vector_size(32)));
constexpr size_t kLanes = sizeof(Lanes) / sizeof(float), kSums = 4;

// One output for every fourth sample. The taps are a multiple of all lanes.
CORVEX_TARGET_CLONES void FilterAndDecimate(std::span<const float> taps, const float* samples, int32_t* output,
                                            int count) {
    for (int i = 0; i < count; ++i, samples += CMpxDecoder::kDecimation) {
        Lanes sums[kSums] = {};
        for (size_t k = 0; k < taps.size(); k += kSums * kLanes) {
#pragma GCC unroll kSums
            for (size_t n = 0; n < kSums; ++n) {
                Lanes tap, sample;
                std::memcpy(&tap, &taps[k + n * kLanes], sizeof(tap));
                std::memcpy(&sample, &samples[k + n * kLanes], sizeof(sample));
                sums[n] += tap * sample;
            }
        }
        const Lanes sum = (sums[0] + sums[1]) + (sums[2] + sums[3]);
        output[i] = SaturateToSample(((sum[0] + sum[4]) + (sum[1] + sum[5])) + ((sum[2] + sum[6]) + (sum[3] + sum[7])));
    }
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
    const int frames = (leftOver_ + samples) / kDecimation;
    Decimate(left_, samples, left, frames);
    Decimate(right_, samples, right, frames);
    leftOver_ = (leftOver_ + samples) % kDecimation;
    return frames;
}

void CMpxDecoder::Decimate(Side& side, int samples, int32_t* output, int frames) const {
    FilterAndDecimate(lowPass_, &side.samples[kDecimation - leftOver_], output, frames);
    std::copy_n(side.samples.begin() + samples, kTaps, side.samples.begin());
}
