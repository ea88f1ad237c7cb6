#include "stereogen/modules/image/BlockClipper.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "stereogen/base/buffers/ScratchPool.h"

namespace {

constexpr int kRowFloats = ScratchPool::kRowFloats;

// Leads the result from the unprocessed samples at one end into its own; step is 1 or -1.
void fade_edge(float* result, const float* unprocessed, int step, int fade_value) {
    const int length = std::clamp(fade_value / 10, 1, 128);
    for (int j = 0; j < length; ++j) {
        const float share = static_cast<float>(j) / static_cast<float>(length);
        result[step * j] = std::lerp(unprocessed[step * j], result[step * j], share);
    }
}

}  // namespace

BlockClipper::BlockClipper() {
    set_fft_order(kOrder);
    for (int i = 0; i < kSize; ++i) sine_window_[i] = static_cast<float>(std::sin(std::numbers::pi * i / kSize));
}

void BlockClipper::Process(ScratchPool& pool, float* clipped, const float* reference, int blockOrder, int fadeInValue,
                           int fadeOutValue, bool maxMode) {
    if (blockOrder < kOrder) return;
    const ScratchBuffer buffer(pool, "in_between_result (6)");
    if (!buffer) return;
    const int length = 1 << blockOrder;
    process_block(clipped, reference, buffer.get(), length, maxMode);
    for (const int row : {0, kRowFloats}) {
        float* const result = buffer.get() + row;
        fade_edge(result, clipped + row, 1, fadeInValue);
        fade_edge(result + length - 1, clipped + row + length - 1, -1, fadeOutValue);
        std::copy_n(result, length, clipped + row);
    }
}

// The block's first and last half frame overlap with nothing, and so have no window.
void BlockClipper::process_block(const float* clipped, const float* reference, float* result, int length,
                                 bool maxMode) {
    for (const int row : {0, kRowFloats}) std::fill_n(result + row, length, 0.0f);
    Frame frame, reference_frame;
    for (int start = 0; start + kSize <= length; start += kHop) {
        Window window = sine_window_;
        if (start == 0) std::fill_n(window.begin(), kHop, 1.0f);
        if (start + kSize == length) std::fill_n(window.begin() + kHop, kHop, 1.0f);
        analyse(clipped + start, window, frame);
        if (clampEnabled) {
            analyse(reference + start, window, reference_frame);
            ClampSpectrum(reference_frame, frame, maxMode);
        }
        for (int c = 0; c < 2; ++c) {
            InverseFftInPlace(frame.channels[c], kOrder);
            for (int i = 0; i < kSize; ++i) result[c * kRowFloats + start + i] += frame.channels[c][i] * window[i];
        }
    }
}

void BlockClipper::analyse(const float* rows, const Window& window, Frame& frame) {
    for (int c = 0; c < 2; ++c) {
        float* const channel = frame.channels[c];
        for (int i = 0; i < kSize; ++i) channel[i] = rows[c * kRowFloats + i] * window[i];
        ForwardFftInPlace(channel, kOrder);
        channel[kSize] = channel[kSize + 1] = 0;
    }
}

float BlockClipper::Frame::level(int bin, bool maxMode) const {
    const auto power = [bin](const float* bins) {
        return bins[2 * bin] * bins[2 * bin] + bins[2 * bin + 1] * bins[2 * bin + 1];
    };
    const float left = power(channels[0]), right = power(channels[1]);
    return std::sqrt(maxMode ? std::max(left, right) : left + right) + 1e-9f;
}

void BlockClipper::ClampSpectrum(const Frame& reference, Frame& clipped, bool maxMode) const {
    constexpr int kBins = kSize / 2;
    const float headroom = strongMode ? 1.2f : 1, decay = strongMode ? 0.75f : 0.5f;

    // Upwards and then downwards, each peak falls off slowly; in the strong mode it first covers its neighbour whole.
    float envelope[kBins], peak = 0, neighbour = 0;
    const auto spread = [&](int k, float level) {
        envelope[k] = peak = std::max({peak * decay, level, neighbour});
        neighbour = strongMode ? level : 0;
    };
    for (int k = 0; k < kBins; ++k) spread(k, reference.level(k, maxMode));
    for (int k = kBins - 1; k >= 0; --k) spread(k, envelope[k]);

    for (int k = 0; k < kBins; ++k) {
        const float least = maxMode ? 0 : 1 - 0.05f * static_cast<float>(k);  // frames are too short for the bass
        const float gain = std::min(1.0f, std::max(least, headroom * envelope[k] / clipped.level(k, maxMode)));
        for (float* const bins : clipped.channels) {
            bins[2 * k] *= gain;
            bins[2 * k + 1] *= gain;
        }
    }
}
