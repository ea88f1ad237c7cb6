#include "stereogen/modules/filters/EmphasisFilter.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "nfcommonlib/data/numbers/Decibels.h"
#include "stereogen/base/ChainBlockRecord.h"

namespace {

constexpr int kMaxDesignOrder = 12;  // longer impulses bring no more accuracy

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

EmphasisFilter4k::EmphasisFilter4k(bool pre_emphasis, const EmphasisSettings& settings)
    : EmphasisFilter(pre_emphasis, settings, 12, 1), magnitudes_(2048) {}

EmphasisFilter32k::EmphasisFilter32k(bool pre_emphasis, const EmphasisSettings& settings)
    : EmphasisFilter(pre_emphasis, settings, 15, 8) {}

EmphasisFilter128k::EmphasisFilter128k(bool pre_emphasis, const EmphasisSettings& settings)
    : EmphasisFilter(pre_emphasis, settings, 16, 8) {}

void EmphasisFilter4k::Reset() {
    EmphasisFilter::Reset();
    peak_control = 0;
}

void EmphasisFilter4k::apply_response(float* stereo_spectrum, const EqCurve* curve) {
    compute_response(curve);
    auto* const bins = reinterpret_cast<std::complex<float>*>(stereo_spectrum);
    for (int k = 0; k <= half_size; ++k) {
        const std::complex<float> factor = iir_active() ? gains()[k] * response()[k] : gains()[k];
        bins[2 * k] *= factor;
        bins[2 * k + 1] *= factor;
    }
    if (!(peak_control > 0)) return;
    for (const int channel : {0, 1}) {
        const float gain = peak_gain(bins + channel);
        for (int k = 0; k <= half_size; ++k) bins[2 * k + channel] *= gain;
    }
}

// Compares the channel with what it would be if its strongest lines from 300 to 1500 Hz were cut to three times the
// fourth strongest.
float EmphasisFilter4k::peak_gain(const std::complex<float>* channel) {
    const float bins_per_hz = static_cast<float>(fft_size) / sample_rate;
    const int low = std::max(1, static_cast<int>(300 * bins_per_hz));
    const int high = std::min(static_cast<int>(1500 * bins_per_hz), half_size - 1);
    if (low >= high) return 1;

    float total = 1;
    for (int k = 0; k < half_size; ++k) total += magnitudes_[k] = std::abs(channel[2 * k]);
    float strongest = 1, fourth = 1;
    for (int pass = 0; pass < 4; ++pass) {
        const auto peak = std::max_element(magnitudes_.begin() + low, magnitudes_.begin() + high);
        fourth = std::max(1.0f, *peak);
        if (pass == 0) strongest = fourth;
        if (*peak > 1) std::fill(peak - 1, peak + 2, 0.0f);
    }
    const float cap = std::max(3 * fourth, 0.25f * strongest);
    float excess = 0;
    for (int k = low; k < high; ++k) excess += std::max(0.0f, std::abs(channel[2 * k]) - cap);
    const float kept = (total - excess) / total;
    return std::max(1 - peak_control, kept * kept);
}

void EmphasisFilter4k::process_stereo(ScratchSet& scratch, const ChainBlockRecord& record, float* spectrum,
                                      const StereoFilterBlock& block, const EqCurve* curve) {
    BindScratch(scratch);
    sample_rate = record.sample_rate;
    set_fft_order(record.fft_order);
    begin_stereo_filter(*this, block, spectrum, frame_buffer);
    apply_response(spectrum, curve);
    end_stereo_filter(*this, block, spectrum, frame_buffer);
}
