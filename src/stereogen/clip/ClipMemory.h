#pragma once

#include <array>

#include "stereogen/base/Remembered.h"
#include "stereogen/clip/engine/base/ClipCoreMemory.h"
#include "stereogen/encoder/StereoEncoder.h"

// What the final clipper leaves for the next block. The Clips of all slots share it.
struct ClipMemory {
    std::array<ClipCoreMemory, 2> channels;

    // --- Idle: no program switches these on ---
    Remembered<bool> final_pass_boost{true};  // for the engines' own passes
    Remembered<float> mid_im_memory{1.0f};    // of the composite clipper's mid band
    Remembered<StereoEncoder::QuadratureTail> quadrature_tail;
};
