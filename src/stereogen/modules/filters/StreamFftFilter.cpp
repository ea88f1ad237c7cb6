#include "stereogen/modules/filters/StreamFftFilter.h"

#include <algorithm>
#include <cmath>
#include <numbers>

StreamFftFilter::StreamFftFilter(int order)
    : window_(1 << order),
      input_(1 << order),
      output_(1 << (order - 1)),
      overlap_(1 << (order - 1)),
      frame_((1 << order) + 2) {
    set_fft_order(order);
    for (int i = 0; i < fft_size; ++i)
        window_[i] = static_cast<float>(std::sin(std::numbers::pi * (i + 0.5) / fft_size));
}

float StreamFftFilter::Process(float sample) {
    const float result = output_[position_];
    input_[half_size + position_] = sample;
    if (++position_ == half_size) {
        position_ = 0;
        ProcessFrame();
    }
    return result;
}

void StreamFftFilter::ProcessFrame() {
    float* const frame = frame_.data();
    for (int i = 0; i < fft_size; ++i) frame[i] = input_[i] * window_[i];
    std::copy_n(input_.data() + half_size, half_size, input_.data());

    ForwardFftInPlace(frame, fft_order);
    int first = 0, last = -1;  // of the pass band
    if (sample_rate > 0) {
        const auto nearest_bin = [this](float hz) {
            const float bin = static_cast<float>(fft_size) * hz / sample_rate + 0.5f;
            return static_cast<int>(std::clamp(bin, 0.0f, static_cast<float>(half_size + 1)));
        };
        first = nearest_bin(lower_edge_hz);
        last = std::min(half_size, nearest_bin(upper_edge_hz));
    }
    std::fill(frame, frame + 2 * std::min(first, half_size + 1), 0.0f);
    std::fill(frame + 2 * (last + 1), frame + fft_size + 2, 0.0f);
    InverseFftInPlace(frame, fft_order);

    for (int i = 0; i < half_size; ++i) {
        output_[i] = frame[i] * window_[i] + overlap_[i];
        overlap_[i] = frame[half_size + i] * window_[half_size + i];
    }
}
