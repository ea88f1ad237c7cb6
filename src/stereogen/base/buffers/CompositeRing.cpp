#include "stereogen/base/buffers/CompositeRing.h"

#include <algorithm>

#include "stereogen/base/StGenAssert.h"

void CompositeRing::Write(std::span<const Frame> frames) {
    const uint32_t written = written_;
    if (overrun_ || written - read_ + frames.size() > kFrames) {
        overrun_ = true;
        return;
    }
    for (size_t i = 0; i < frames.size(); ++i) frames_[(written + i) % kFrames] = frames[i];
    written_ = written + static_cast<uint32_t>(frames.size());
}

size_t CompositeRing::Read(std::span<Frame> destination) {
    if (overrun_) {
        StGenAssert(false, "composite output was not fetched in time, its oldest part is lost");
        read_ = written_.load();
        overrun_ = false;
        return 0;
    }
    const uint32_t read = read_;
    const size_t count = std::min<size_t>(destination.size(), written_ - read);
    for (size_t i = 0; i < count; ++i) destination[i] = frames_[(read + i) % kFrames];
    read_ = read + static_cast<uint32_t>(count);
    return count;
}
