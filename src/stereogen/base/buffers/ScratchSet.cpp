#include "stereogen/base/buffers/ScratchSet.h"

ScratchSet::ScratchSet() : memory_(2 * kFrameSamples + 2 * kWorkFloats) {}

std::complex<float>* ScratchSet::frame_buffer() const {
    return reinterpret_cast<std::complex<float>*>(memory_.data());
}
