#include "glisseo/idle/FftDelayCompensation.h"

#include <algorithm>

void CFFT_DelayCompensation::Init(int order) {
    for (auto& half : halves_) half.assign(size_t{1} << (order - 1), 0.0f);
    current_ = 0;
}

void CFFT_DelayCompensation::Process(float* samples) {
    const size_t half = halves_[0].size();
    std::copy_n(samples + half, half, halves_[static_cast<size_t>(current_)].data());
    std::copy_n(samples, half, samples + half);
    current_ ^= 1;
    std::copy_n(halves_[static_cast<size_t>(current_)].data(), half, samples);
}
