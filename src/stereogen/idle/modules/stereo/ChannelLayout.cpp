#include "stereogen/idle/modules/stereo/ChannelLayout.h"

#include "stereogen/base/buffers/ScratchPool.h"

void deinterleave_pairs(const float* __restrict interleaved, float* __restrict rows, int width, int channels,
                        int count) {
    if (width == 2 && channels == 1) {
        for (int i = 0; i < count; ++i) rows[i] = (interleaved[2 * i] + interleaved[2 * i + 1]) * 0.5f;
        return;
    }
    for (int j = 0; j < width; ++j) {
        float* const row = rows + j * ScratchPool::kRowFloats;
        for (int i = 0; i < count; ++i) row[i] = interleaved[i * width + j];
    }
}

void interleave_pairs(const float* __restrict rows, float* __restrict interleaved, int width, int channels, int count) {
    if (width == 2 && channels == 1) {
        for (int i = 0; i < count; ++i) interleaved[2 * i] = interleaved[2 * i + 1] = rows[i];
        return;
    }
    for (int j = 0; j < width; ++j) {
        const float* const row = rows + j * ScratchPool::kRowFloats;
        for (int i = 0; i < count; ++i) interleaved[i * width + j] = row[i];
    }
}
