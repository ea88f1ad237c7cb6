#pragma once

#include "nfdraw/BitmapDC.h"

namespace nfdraw {

enum class ResampleFilter {
    Automatic,  // Lanczos, but Average when both sides shrink to less than three quarters
    Lanczos,    // three lobes: sharp, with a slight overshoot at edges
    Average,    // each new pixel is the mean of the area that it covers
};

// A block of a bitmap at another size; empty when the block does not lie inside the source. The four channels are
// filtered alike, so a picture with alpha must be premultiplied or its edges take on the hidden colour.
[[nodiscard]] CBitmapDC Resampled(const CBitmapDC& source, const Rect& from, Size size, ResampleFilter filter);

}  // namespace nfdraw
