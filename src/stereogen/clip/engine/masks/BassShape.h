#pragma once

#include "stereogen/clip/engine/base/ClipContext.h"

// Makes room in a mask for the odd harmonics that clipping gives a bass note. They are heard as the shape of the bass
// rather than as distortion, and a squarer wave carries more bass under the same peak. The room fades out between
// bass_shape_frequency and twice that.
class BassShape {
public:
    explicit BassShape(const ClipContext& context) : context_(context) {}

    void raise_block(float* magnitudes);

    // Spread is the strength with which the mask has been widened.
    void raise_frame(const BlockFormat& frame, float* mask, float spread);

private:
    void add_harmonics_of(int bin, float magnitude, int last_bin);

    const ClipContext& context_;
    BinArray harmonics_;
};
