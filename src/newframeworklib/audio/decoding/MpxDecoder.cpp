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

using Lanes = float __attribute__((vector_size(64)));
constexpr size_t kLanes = sizeof(Lanes) / sizeof(float);

// One output for every fourth sample. The taps are a multiple of twice the lanes.
CORVEX_TARGET_CLONES void FilterAndDecimate(std::span<const float> taps, const float* samples, int32_t* output,
                                            int count) {
    for (int i = 0; i < count; ++i, samples += CMpxDecoder::kDecimation) {
        Lanes sums[2] = {};
        for (size_t k = 0; k < taps.size(); k += 2 * kLanes) {
            Lanes tap[2], sample[2];
            std::memcpy(tap, &taps[k], sizeof(tap));
            std::memcpy(sample, &samples[k], sizeof(sample));
            sums[0] += tap[0] * sample[0];
            sums[1] += tap[1] * sample[1];
        }
        sums[0] += sums[1];
        for (size_t half = kLanes / 2; half > 0; half /= 2) {
            for (size_t lane = 0; lane < half; ++lane) sums[0][lane] += sums[0][lane + half];
        }
        output[i] = SaturateToSample(sums[0][0]);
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
