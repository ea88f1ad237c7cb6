#pragma once

#include "stereogen/clip/engine/base/FrameGrid.h"

// A mask for each frame of a block. Short frames follow the programme in time, which keeps distortion from spreading
// ahead of a transient or into a pause.
class FrameMasks {
public:
    FrameGrid grid;  // frames of 16 samples or more that overlap by half at most

    float* row(int frame) { return rows_ + frame * stride(); }
    const float* row(int frame) const { return rows_ + frame * stride(); }

    // Calls change(spectrum, mask) for every frame of the input and puts the output together from the results.
    template <class Change>
    void filter(const float* input, float* output, Change change) {
        for (int frame = 0; frame < grid.count(); ++frame) {
            grid.analyse(input, frame, spectrum_);
            change(static_cast<float*>(spectrum_), row(frame));
            grid.synthesise(spectrum_, frame, output);
        }
    }

private:
    int stride() const { return grid.format().half() + 8; }  // keeps the rows aligned

    FloatArray<2 * BlockFormat::kMaxSize> rows_;
    BlockArray spectrum_;
};
