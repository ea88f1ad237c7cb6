#include "stereogen/clip/PeakLevelLimiter.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>

#include "platform/signal/TargetClones.h"
#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/clip/rf/BlockPart.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/modules/filters/SpectralBandFilter.h"

namespace {

constexpr int kRowFloats = ScratchPool::kRowFloats;
constexpr int kSecondChannel = 4 * kRowFloats;  // in the work area
constexpr float kFullScale = 32768;
constexpr float kRisePerSecond = 17.64f;

// Even at 16 times the base rate the crest of a 53 kHz wave may lie 4 % above the samples beside it. Every local
// extreme is replaced by the vertex of the parabola through it and its neighbours; the signal is read one sample beyond
// each end.
CORVEX_TARGET_CLONES void refine_extremes(const float* __restrict signal, float* __restrict refined, int count) {
    for (int i = 0; i < count; ++i) {
        const float rise = signal[i] - signal[i - 1], fall = signal[i] - signal[i + 1];
        const float bend = rise + fall;
        const float vertex = signal[i] + (rise - fall) * (rise - fall) / (8 * bend);
        refined[i] = (rise * fall >= 0) & (bend != 0) ? vertex : signal[i];
    }
}

// The largest of the positive samples and the largest magnitude of the negative ones, in every row. The bits of a
// positive float order it as a signed integer, those of a negative one as an unsigned; such searches vectorise.
CORVEX_TARGET_CLONES void find_peaks(const float* __restrict signal, int rows, int row_length,
                                     float* __restrict positive, float* __restrict negative) {
    const auto search = [&]<int kLength>() __attribute__((always_inline)) {
        for (int row = 0; row < rows; ++row) {
            int32_t highest = 0;
            auto lowest = std::bit_cast<uint32_t>(-0.0f);
            for (int j = 0; j < kLength; ++j) {
                highest = std::max(highest, std::bit_cast<int32_t>(signal[row * kLength + j]));
                lowest = std::max(lowest, std::bit_cast<uint32_t>(signal[row * kLength + j]));
            }
            positive[row] = std::bit_cast<float>(highest);
            negative[row] = -std::bit_cast<float>(lowest);
        }
    };
    if (row_length == 1) search.operator()<1>();
    if (row_length == 4) search.operator()<4>();
    if (row_length == 16) search.operator()<16>();
}

void apply(const float* gains, float* channel, int size) {
    for (int k = 0; k < size; ++k) channel[k] *= gains[k];
}

void apply_to_quadrature(const float* gains, float* quadrature, int size) {
    for (int k = 0; k < size; ++k) {
        const float slope = (gains[std::min(k + 1, size - 1)] - gains[k]) / 4;
        for (int j = 0; j < 4; ++j) quadrature[4 * k + j] *= gains[k] + static_cast<float>(j) * slope;
    }
}

}  // namespace

void PeakLevelLimiter::process(ScratchSet& scratch, const ChainBlockRecord& block, float* channels,
                               SpectralBandFilter& resampler, StereoEncoder& encoder, bool use_quadrature) {
    const ScratchBuffer gains(*block.pool, "levels_mus");
    if (!gains) return;
    const int order = block.fft_order, size = block.block_total;
    for (const int c : {0, 1}) {
        resampler.ResampleRow(scratch, channels + c * kRowFloats, order, signal() + c * kSecondChannel, order + 2);
    }
    encoder.ComposeMpx(kWholeBlock, signal(), signal() + kSecondChannel, size, 4, use_quadrature);
    resampler.ResampleRow(scratch, signal(), order + 2, signal(), order + 4);

    const float ceiling = std::pow(0.9993f, std::sqrt(static_cast<float>(std::max(1, 13 - order))));
    find_gains(block, 16, 8, ceiling, gains.get());
    smooth(gains.get(), block, order > 10 ? 0.25f : order == 10 ? 0.5f : 1.0f);
    for (const int c : {0, 1}) apply(gains.get(), channels + c * kRowFloats, size);
    if (encoder.quad_used) apply_to_quadrature(gains.get(), encoder.quadrature(), size);
}

// The signal has factor values for each sample, which times scale are in sample units.
void PeakLevelLimiter::find_gains(const ChainBlockRecord& block, int factor, float scale, float ceiling, float* gains) {
    constexpr int kRows = 64;  // at a time
    const int size = block.block_total;
    float* const values = signal();
    values[-1] = values[factor * size - 1];  // the block is circular
    values[factor * size] = values[0];
    const float positive_weight = scale / kFullScale / std::max(0.5f, positive_scale);
    const float negative_weight = scale / kFullScale / std::max(0.5f, negative_scale);
    for (int first = 0; first < size; first += kRows) {
        alignas(64) float refined[16 * kRows], positive[kRows], negative[kRows];
        const float* rows = values + factor * first;
        if (factor > 1) {
            refine_extremes(rows, refined, factor * kRows);
            rows = refined;
        }
        find_peaks(rows, kRows, factor, positive, negative);
        const float* const unwindow = block.window_masks->inv_window_raw + first;
        for (int k = 0; k < kRows; ++k) {
            const float above = std::max(0.0f, positive[k] * positive_weight * unwindow[k] - 1);
            const float below = std::max(0.0f, negative[k] * negative_weight * unwindow[k] - 1);
            gains[first + k] = ceiling / (1 + above + below);
        }
    }
}

// Lets the gain recover only slowly, forwards and backwards in time, and holds it for a sample. It may recover faster
// where the block has little share in the output.
void PeakLevelLimiter::smooth(float* gains, const ChainBlockRecord& block, float speed) {
    const float rise = kRisePerSecond / std::max(1.0f, block.sample_rate) * speed;
    const WindowMasks& masks = *block.window_masks;
    const auto sweep = [&](int first, int step) {
        float envelope = 1;
        for (int k = first; k >= 0 && k < block.block_total; k += step) {
            const float previous = envelope;
            envelope = std::min(gains[k], envelope + rise * masks.inv_window_raw[k] / masks.shape_over_window[k]);
            gains[k] = std::min(envelope, previous);
        }
    };
    sweep(0, 1);
    sweep(block.block_total - 1, -1);
}

void PeakLevelLimiter::process_channels(ScratchSet& scratch, const ChainBlockRecord& block, float* channels,
                                        SpectralBandFilter& resampler, bool oversample) {
    const ScratchBuffer gains(*block.pool, "levels_mus");
    if (!gains) return;
    const int order = block.fft_order, size = block.block_total;
    for (float* const channel : {channels, channels + kRowFloats}) {
        if (oversample) {
            resampler.ResampleRow(scratch, channel, order, signal(), order + 2);
            find_gains(block, 4, 4, 1, gains.get());
        } else {
            std::copy_n(channel, size, signal());
            find_gains(block, 1, 1, 1, gains.get());
        }
        smooth(gains.get(), block, 1);
        apply(gains.get(), channel, size);
    }
}
