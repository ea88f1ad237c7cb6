#pragma once

#include <array>

#include "stereogen/modules/base/StGenModule.h"

class ScratchPool;

// Takes out of a stereo block what processing has added to its spectrum. In short frames that overlap by half, every
// bin is held under the peaks that the unprocessed block has around it. Both channels get the same gains.
class BlockClipper : public StGenModule {
public:
    BlockClipper();

    // In place. Channels are planar, ScratchPool::kRowFloats apart, and have 2^blockOrder samples; a block shorter than
    // a frame stays as it is. A tenth of each fade value is the number of samples at that end over which the result is
    // faded in. With maxMode a bin's level is that of its louder channel, else of both together.
    void Process(ScratchPool& pool, float* clipped, const float* reference, int blockOrder, int fadeInValue,
                 int fadeOutValue, bool maxMode);

    bool clampEnabled = false;
    bool strongMode = false;  // allows more: 20 % above the peaks, which reach further to their sides

private:
    static constexpr int kOrder = 8, kSize = 1 << kOrder, kHop = kSize / 2;
    struct Frame {
        float level(int bin, bool maxMode) const;

        alignas(64) float channels[2][kSize + 16];
    };
    using Window = std::array<float, kSize>;

    void process_block(const float* clipped, const float* reference, float* result, int length, bool maxMode);
    static void analyse(const float* rows, const Window& window, Frame& frame);
    void ClampSpectrum(const Frame& reference, Frame& clipped, bool maxMode) const;

    Window sine_window_;
};
