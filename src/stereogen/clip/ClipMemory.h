#pragma once

#include "stereogen/base/Remembered.h"
#include "stereogen/encoder/StereoEncoder.h"

// What the final clipper leaves for the next block. The Clips of all slots share it.
struct ClipMemory {
    Remembered<StereoEncoder::QuadratureTail> quadrature_tail;
};
