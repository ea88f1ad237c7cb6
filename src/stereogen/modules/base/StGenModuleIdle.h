#pragma once

// --- Idle: no program switches these on ---
//
// Modules with a block memory of their own, which they would bring with them. Lengths are in floats of interleaved
// stereo.
class StGenModuleIdle {
public:
    virtual ~StGenModuleIdle() = default;
    virtual void Hook() {}
    virtual void ProcessBlock();  // appends the input block to the output ring

protected:
    int crossfade_shift = 2;   // crossfade_len = half_size >> crossfade_shift
    int crossfade_len = 1024;  // samples
    int frame_divisor = 0;     // frame geometry as configured by overlapping modules
    int frame_parameter = 0;

    int span_floats = 14272;
    int block_floats = 14336;   // of an input or output block
    int middle_floats = 12288;  // of a frame outside both crossfades
    int out_ring_len = 14338;
    int out_ring_pos = 0;  // write position in out_ring
    int out_ring_mark = 14337;

    float state_left = 0, state_right = 0;  // kept between blocks

    float* in_block = nullptr;
    float* out_ring = nullptr;
    float* window_buffer = nullptr;
};
