#include "stereogen/base/buffers/AlignedFloats.h"

#include <algorithm>
#include <new>

namespace {
constexpr std::align_val_t kAlignment{64};
}

AlignedFloats::AlignedFloats(std::size_t count)
    : floats_(static_cast<float*>(::operator new(count * sizeof(float), kAlignment))), size_(count) {
    std::fill_n(floats_.get(), count, 0.0f);
}

void AlignedFloats::Release::operator()(float* floats) const {
    ::operator delete(floats, kAlignment);
}
