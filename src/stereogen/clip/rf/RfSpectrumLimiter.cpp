#include "stereogen/clip/rf/RfSpectrumLimiter.h"

#include <algorithm>
#include <cmath>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/FftSpecTable.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"

namespace {

constexpr int kFactor = 4;
constexpr int kWrapFadeSamples = 512;
constexpr int kUnmeasuredTail = 48;  // base-rate samples; the fade spoils their measurement
constexpr float kReleasePerSample = 0.00005f;
constexpr float kLargestExponent = 50;

}  // namespace

RfSpectrumLimiter::RfSpectrumLimiter() {
    std::fill_n(deviation_curve_.data(), deviation_curve_.size(), 1.0f);
}

void RfSpectrumLimiter::limit_rf_spectrum(const GeneratorClipSettings& settings, const ChainBlockRecord& block,
                                          float* channels, StereoEncoder& encoder, bool use_quadrature) {
    const int size = block.block_total;
    float* const left = channels;
    float* const right = channels + ScratchPool::kRowFloats;
    std::copy_n(left, size, composite_.data());
    std::copy_n(right, size, right_.data());
    for (float* channel : {composite_.data(), right_.data()}) fft_upsample(channel, block.fft_order, kFactor);
    encoder.ComposeMpx(kWholeBlock, composite_.data(), right_.data(), size, kFactor, use_quadrature);
    join(block);
    fft_upsample(composite_.data(), block.fft_order + 2, kFactor);

    spectrum_mask_.update_mask(block, settings);
    spectrum_mask_.measure_long({.composite = composite_.data(), .weights = deviation_curve_.data(), .dense = true},
                                excess_);
    const int measured = size - kUnmeasuredTail;
    hold_excess(measured);

    // The block is only a share of the output, and must give way so much more as its share is smaller.
    const WindowMasks& masks = *block.window_masks;
    for (int i = 0; i < size; ++i) {
        const float hold = hold_[std::min(i, measured - 1)];
        if (hold == 1) continue;
        const float share = masks.window[i] * masks.shape_over_window[i];
        const float gain = std::pow(hold, -std::min(kLargestExponent, 1 / share));
        left[i] *= gain;
        right[i] *= gain;
    }
}

// Overlap-adds the composite to those before and takes the sum back. Its end is led into what came before its start,
// because the transform that follows is circular.
void RfSpectrumLimiter::join(const ChainBlockRecord& block) {
    const int length = kFactor * block.block_total;
    const int overlap = kFactor * std::max(block.overlap_count, block.overlap_flag ? block.hop : 0);
    const float* const weights = block.window_masks->shape_over_window;
    for (int i = 0; i < length; ++i) {
        ring(i) = (i < overlap ? ring(i) : 0) + composite_[i] * weights[i / kFactor];
        composite_[i] = ring(i);
    }
    for (int i = -kWrapFadeSamples; i < 0; ++i) {
        composite_[length + i] =
            std::lerp(composite_[length + i], ring(i), 1 + static_cast<float>(i) / kWrapFadeSamples);
    }
    ring_position_ = (ring_position_ + kFactor * block.hop) % kRingSamples;
}

// Rises at once and falls slowly, both ways in time.
void RfSpectrumLimiter::hold_excess(int count) {
    float held = 1;
    for (int i = 0; i < count; ++i) {
        const float wanted = std::sqrt(std::sqrt(std::max(1.0f, excess_.cells()[i])));
        hold_[i] = held = std::max(wanted, held - kReleasePerSample);
    }
    for (int i = count - 1; i >= 0; --i) hold_[i] = held = std::max(hold_[i], held - kReleasePerSample);
}
