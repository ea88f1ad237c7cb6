#pragma once

#include "stereogen/base/buffers/AlignedFloats.h"

struct ChainBlockRecord;

// Per-sample weights of one frame geometry, rebuilt only when the geometry changes. A small object has the three arrays
// window, shape_over_window and inv_window; the other pointers stay null. The arrays hold no values before the first
// update.
//
// Frames are multiplied by the window on their way in. window * shape_over_window adds up to 1 over the overlapping
// frames, and the window is the clippers' ceiling inside a frame.
struct WindowMasks {
    enum class Kind { full, small };

    WindowMasks(Kind kind, int capacity);

    // Runs on the thread that owns the record's pool and borrows memory there. False when there was none; the masks are
    // then those of the geometry before.
    [[nodiscard]] bool update(const ChainBlockRecord& geometry, bool wide);

    float* inv_window_pairs = nullptr;    // 1 / window with floor, each value twice (left, right)
    float* window_floor_pairs = nullptr;  // its reciprocal, twice
    float* window_pairs = nullptr;        // analysis window, twice
    float* window = nullptr;              // analysis window
    float* shape_over_window = nullptr;   // synthesis weight
    float* inv_window = nullptr;          // 1 / window, floor 0.025 at order 12
    float* inv_window_soft = nullptr;     // 1 / window, softer floor
    float* inv_window_raw = nullptr;      // 1 / window: true level of a windowed sample
    float* window_edged = nullptr;        // window for half blocks, edges faded to the centre's values
    float* inv_window_edged = nullptr;    // its reciprocal
    float* overlap_gain = nullptr;        // normalises the overlapped end of a frame
    float* overlap_gain_soft = nullptr;   // the same with a floor
    float floor = 0;                      // floor of the inverse windows
    float window_sum = 0;                 // sum of window over the frame
    int capacity = 0;                     // longest frame, samples

private:
    struct Geometry {
        int length = -1, overlap = -1, ring_overlap = -1, order = -1;
        bool wide = false;
        bool operator==(const Geometry&) const = default;
    };

    void normalise_overlap(const ChainBlockRecord& geometry, float offset);

    AlignedFloats memory_;
    Geometry built_for_;
};
