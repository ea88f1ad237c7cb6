#include "stereogen/modules/filters/EmphasisFilter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "nfcommonlib/data/numbers/Decibels.h"

namespace {

struct CurvePoint {
    double hz, gain;
};

constexpr CurvePoint kLowCut[] = {{0, 0.02},   {10, 0.063}, {20, 0.224},  {30, 0.4},    {40, 0.53}, {50, 0.631},
                                  {60, 0.724}, {80, 0.794}, {100, 0.861}, {200, 0.966}, {300, 1}};
constexpr CurvePoint kPresence[] = {{400, 1},     {500, 1.03},  {750, 1.1},   {1000, 1.23},
                                    {1500, 1.35}, {2000, 1.43}, {3000, 1.51}, {4000, 1.57}};

double interpolate(std::span<const CurvePoint> curve, double hz) {
    const auto next = std::find_if(curve.begin(), curve.end(), [hz](const CurvePoint& p) { return p.hz > hz; });
    if (next == curve.begin()) return curve.front().gain;
    if (next == curve.end()) return curve.back().gain;
    const CurvePoint& last = next[-1];
    return last.gain + (next->gain - last.gain) * (hz - last.hz) / (next->hz - last.hz);
}

double squared_time_constant(double us) {
    const double seconds = 2 * std::numbers::pi * 1e-6 * us;
    return seconds * seconds;
}

double corner_hz(double us) {
    return 1e6 / (2 * std::numbers::pi * us);
}

}  // namespace

EmphasisFilter::EmphasisFilter(bool pre_emphasis, const EmphasisSettings& settings, int max_order, int design_factor)
    : settings_(settings),
      pre_emphasis_(pre_emphasis),
      design_factor_(design_factor),
      gains_((1 << max_order) / 2 + 1),
      equaliser_db_((1 << max_order) / 2 + 1),
      response_(std::max(1 << max_order, design_factor << kMaxDesignOrder) / 2 + 1) {
    set_fft_order(11);
}

void EmphasisFilter::Reset() {
    shelf_75us = custom_tau = presence_on = lowcut_on = lowcut_steep = divide_by_emphasis = iir_wanted = false;
    tau_us = 25;
}

EmphasisFilter::TimeConstants EmphasisFilter::time_constants() const {
    if (shelf_75us) return {squared_time_constant(75), squared_time_constant(18.293), 0};
    double us = 0;
    if (custom_tau) {
        us = tau_us;
    } else if (settings_.mode == 0) {
        us = 50;
    } else if (settings_.mode == 1) {
        us = 75;
    }
    if (!(us > 0)) return {0, 0, 0};
    return {squared_time_constant(us), 0, iir_wanted ? corner_hz(us) : 0};
}

double EmphasisFilter::weighting(double hz) const {
    if (hz >= 400) return presence_on ? interpolate(kPresence, hz) : 1;
    if (!lowcut_on) return 1;
    const double gain = interpolate(kLowCut, hz);
    return lowcut_steep && hz < 300 ? std::max(0.0, 2 * gain * gain - 1) : gain;
}

void EmphasisFilter::compute_response(const EqCurve* curve) {
    const TimeConstants constants = time_constants();
    const bool iir = constants.corner_hz > 0;
    const ResponseKey wanted{constants.rise,        constants.shelf, sample_rate,  fft_size,           weighting_on,
                             presence_on,           lowcut_on,       lowcut_steep, divide_by_emphasis, iir,
                             settings_.equaliser_on};
    const bool curve_changed =
        settings_.equaliser_on &&
        (curve ? *curve : settings_.curve).evaluate(sample_rate, fft_size, equaliser_db_.data(), false, curve_cache_);
    if (wanted == computed_for_ && !curve_changed) return;
    computed_for_ = wanted;
    iir_active_ = iir;

    equaliser_db_[half_size] = equaliser_db_[half_size - 1];
    for (int k = 0; k <= half_size; ++k) {
        const double hz = static_cast<double>(k) * sample_rate / fft_size;
        const double emphasis = std::sqrt((1 + constants.rise * hz * hz) / (1 + constants.shelf * hz * hz));
        double gain = 1;
        if (weighting_on) {
            gain = weighting(hz);
            if (divide_by_emphasis && !iir) gain /= emphasis;
        } else if (!iir) {
            gain = pre_emphasis_ ? emphasis : 1 / emphasis;
        }
        if (settings_.equaliser_on) gain *= DbToGain<double>(equaliser_db_[k]);
        if (lowcut_steep) gain = std::min(gain, 1.0);
        gains_[k] = static_cast<float>(gain);
    }
    if (iir) design_response(constants.corner_hz);
}

void EmphasisFilter::filter_channel(const float* in, float* out) const {
    ForwardFft(in, out, fft_order);
    for (int k = 0; k <= half_size; ++k) {
        out[2 * k] *= gains_[k];
        out[2 * k + 1] *= gains_[k];
    }
    if (iir_active_) {
        auto* const bins = reinterpret_cast<std::complex<float>*>(out);
        for (int k = 0; k <= half_size; ++k) bins[k] *= response_[k];
    }
    InverseFftInPlace(out, fft_order);
}
