#include "glisseo/dynamics/SoftClipper.h"

#include <algorithm>
#include <span>

#include "glisseo/dynamics/CommonCoreFunctions.h"

void CSoftClipper::SetLevel(int32_t level) {
    knee_ = std::max(level, 0) / 2;
    const auto scaled = [this](double factor) { return TruncateToInt32(knee_ * factor); };
    ceiling_ = scaled(2.94677734375);
    offset_ = scaled(0.91552734375);
    factor_ = int64_t{scaled(3.0517578125)} * scaled(1.220703125);
}

void CSoftClipper::Process(int32_t* samples, int count) const {
    for (int32_t& sample : std::span(samples, static_cast<size_t>(count))) {
        const int64_t value = sample;
        if (value > knee_)
            sample = static_cast<int32_t>(ceiling_ - factor_ / (offset_ + value));
        else if (value < -knee_)
            sample = static_cast<int32_t>(factor_ / (offset_ - value) - ceiling_);
    }
}
