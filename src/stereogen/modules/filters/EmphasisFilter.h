#pragma once

#include <complex>
#include <vector>

#include "stereogen/modules/base/StGenModule.h"
#include "stereogen/settings/ModuleSettings.h"

// FM pre-emphasis or de-emphasis, or a loudness weighting, with an equaliser curve on top, as a response over the bins
// of an FFT.
//
// For every block the owner sets sample_rate and set_fft_order and calls compute_response, which does nothing while all
// stays the same. Then filter_channel, or the tables, are used.
class EmphasisFilter : public StGenModule {
public:
    void Reset() override;

    // The curve is that of the settings unless another one is given.
    void compute_response(const EqCurve* curve = nullptr);

    // Filters 2^fft_order samples. In and out may be the same; out has room for 2 floats more.
    void filter_channel(const float* in, float* out) const;

    const float* gains() const { return gains_.data(); }  // bins 0 to half_size

    bool weighting_on = false;        // loudness weighting in place of the emphasis
    bool presence_on = false;         // of the weighting: rise from 400 Hz to 4 kHz
    bool lowcut_on = false;           // of the weighting: fall below 300 Hz
    bool lowcut_steep = false;        // of the weighting: twice as steep; no gain above 1
    bool divide_by_emphasis = false;  // of the weighting

    // --- Idle: no program switches these on ---
    bool shelf_75us = false;  // 75 us, flat above 8.7 kHz
    bool custom_tau = false;  // tau_us in place of the settings' mode
    float tau_us = 25;        // 0 is no emphasis
    bool iir_wanted = false;  // a complex response in place of the emphasis, with the phase of the analogue network
    bool iir_active() const { return iir_active_; }
    const std::complex<float>* response() const { return response_.data(); }  // bins 0 to half_size, with iir_active

protected:
    // The complex response is designed at the module's rate times design_factor.
    static constexpr int kMaxDesignOrder = 12;  // longer impulses bring no more accuracy
    EmphasisFilter(bool pre_emphasis, const EmphasisSettings& settings, int max_order, int design_factor);

    const EmphasisSettings& settings_;

private:
    // Squared time constants in s^2 of the rising and the levelling part, and the corner of the analogue network.
    struct TimeConstants {
        double rise, shelf;
        double corner_hz;  // 0 without a complex response
    };

    struct ResponseKey {
        double rise = -1, shelf = -1;
        float rate = -1;
        int size = -1;
        bool weighting = false, presence = false, lowcut = false, steep = false, divide = false;
        bool iir = false, equaliser = false;
        bool operator==(const ResponseKey&) const = default;
    };

    TimeConstants time_constants() const;
    double weighting(double hz) const;
    void design_response(double corner_hz);

    const bool pre_emphasis_;
    const int design_factor_;
    ResponseKey computed_for_;
    EqCurve::Cache curve_cache_;
    std::vector<float> gains_;
    std::vector<float> equaliser_db_;
    std::vector<std::complex<float>> response_;
    bool iir_active_ = false;
};

// For the chain's blocks, up to order 12.
class EmphasisFilter4k : public EmphasisFilter {
public:
    EmphasisFilter4k(bool pre_emphasis, const EmphasisSettings& settings)
        : EmphasisFilter(pre_emphasis, settings, 12, 1) {}
};
