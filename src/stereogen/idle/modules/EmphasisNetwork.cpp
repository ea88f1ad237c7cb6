#include <algorithm>
#include <cmath>
#include <numbers>

#include "stereogen/modules/filters/EmphasisFilter.h"

// The response of the digital first-order network, taken from its impulse. For pre-emphasis that is the inverse of the
// de-emphasis, which rings at the highest frequency for ever, so the impulse is kept free of that and faded.
void EmphasisFilter::design_response(double corner) {
    const int order = std::min(fft_order, kMaxDesignOrder);
    const int design_order = order + static_cast<int>(std::log2(design_factor_));
    const int length = 1 << design_order;
    auto* const impulse = reinterpret_cast<float*>(response_.data());
    const double k = std::tan(std::numbers::pi * corner / (static_cast<double>(design_factor_) * sample_rate));
    const double a = k / (1 + k), b = (k - 1) / (k + 1);

    std::fill(response_.begin(), response_.end(), 0.0f);
    double last_in = 0, last_out = 0;
    if (!pre_emphasis_) {
        impulse[0] = 1;
        for (int i = 0; i < length; ++i) {
            const double in = impulse[i];
            last_out = a * (in + last_in) - b * last_out;
            last_in = in;
            impulse[i] = static_cast<float>(last_out);
        }
    } else {
        const int middle = length / 2;
        const auto remove_top = [&] {
            ForwardFftInPlace(impulse, design_order);
            const int first = design_factor_ == 1 ? middle : (1 << order) / 2;
            std::fill(response_.begin() + first, response_.begin() + middle + 1, 0.0f);
            InverseFftInPlace(impulse, design_order);
        };
        impulse[middle] = 1;
        remove_top();
        for (int i = 0; i < length; ++i) {
            const double in = impulse[i];
            last_out = (in + b * last_in - a * last_out) / a;
            last_in = in;
            impulse[i] = static_cast<float>(last_out);
        }
        remove_top();
        double sum = 0;
        for (int i = 0; i < length; ++i) {
            impulse[i] *= 1 - static_cast<float>(std::abs(i - middle)) / static_cast<float>(middle);
            sum += impulse[i];
        }
        for (int i = 0; i < length; ++i) impulse[i] = static_cast<float>(impulse[i] / sum);
        std::swap_ranges(impulse, impulse + middle, impulse + middle);
    }

    if (design_factor_ > 1) {  // the lowest bins are those of the module's own rate
        ForwardFftInPlace(impulse, design_order);
        InverseFftInPlace(impulse, order);
    }
    const int half = (1 << order) / 2;
    if (fft_order > order) {
        std::copy_n(impulse + half, half, impulse + fft_size - half);
        std::fill(impulse + half, impulse + fft_size - half, 0.0f);
    }
    ForwardFftInPlace(impulse, fft_order);
    response_[half_size] = 0;
}
