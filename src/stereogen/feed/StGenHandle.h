#pragma once

#include <complex>
#include <cstdint>
#include <memory>
#include <span>

#include "stereogen/framework/QuillonExternalCallbacks.h"

// The stereo generator as its owner sees it: create it, change its settings through the state, hand it programme block
// by block, destroy it. One thread at a time; only the settings may be changed from others (StGenState.h).

class StGenState;

// One block of work. The memory belongs to the caller.
struct StGenBlock {
    int inputCount = -1;                         // programme frames
    float inputRate = -1;                        // Hz
    const std::complex<float>* input = nullptr;  // left + j right; 32768 is full scale
    const float* auxiliaryInput = nullptr;       // external composite at four times the input rate; gives the RDS
    std::span<std::complex<float>> output;       // room for composite frames; may be empty with worker threads

    // Written by the generator. A frame is the composite (1 is 100 %) and the pilot reference. Frames that don't fit
    // come with the next block: four frames of room for each input frame are enough in the long run.
    int outputCount = -1;  // frames
    float outputRate = -1;
};

struct StGenCreateInfo {
    QuillonExternalCallbacks* callbacks = nullptr;
    bool link = false;          // build the MPX-over-IP link
    uint64_t linkAffinity = 0;  // processors of its codec; 0 is any
};

struct StGenHandle {
    ~StGenHandle();
    std::unique_ptr<StGenState> state;
};

// False when memory is missing; the handle stays empty.
[[nodiscard]] bool StGen_CreateInstance(StGenHandle& handle, const StGenCreateInfo& info);
StGenState& StGen_GetState(const StGenHandle& handle);
void StGen_InitBlock(StGenBlock& block);

// Takes changed settings over first.
void StGen_ProcessBlock(StGenHandle& handle, StGenBlock& block);

// Waits until the blocks that are under way are done and delivered.
void StGen_DestroyInstance(StGenHandle& handle);
