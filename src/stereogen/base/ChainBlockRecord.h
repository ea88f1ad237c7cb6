#pragma once

#include "stereogen/base/Remembered.h"

class ScratchPool;
struct WindowMasks;

// Geometry of one processing stage for the current block. The framework sets it before every block;
// modules only read it, and only during one operation.
struct ChainBlockRecord {
    int block_total = -1;                 // samples per channel in the frame
    int overlap_count = -1;               // of these, shared with the previous frame
    int ring_offset = -1;                 // overlap as configured, even if overlap_count was changed
    float overlap_ratio = 0;              // 2 * overlap / length
    int fft_order = -1;                   // log2 of the FFT size of the frame
    float sample_rate = -1;               // Hz
    bool overlap_flag = false;            // frames overlap by more than half
    WindowMasks* window_masks = nullptr;  // owned by the framework's slot
    ScratchPool* pool = nullptr;          // of the thread that runs the slot
    int hop = 0;                          // block_total - overlap_count
    BlockTurn turn;                       // for visits to what is Remembered

    // False when the frame is longer than the window masks allow; the geometry then stays as it was. Also when the pool
    // had no memory for making them: try again.
    [[nodiscard]] bool configure(int order, int total, int overlap, float ratio, float rate, bool wide);
};
