#pragma once

#include <span>
#include <vector>

#include "stereogen/modules/filters/StreamFftFilter.h"

class RdsGenerator;

// Takes the RDS signal out of a foreign composite, so that it can go out again in ours. RDS must stand in a fixed phase
// to the pilot, and the foreign encoder has a clock of its own: so our pilot and subcarrier are made from that clock.
// Without a signal they run on at their nominal frequencies, and there is no data.
//
// Squaring the biphase signal gives a line at twice the bit rate, 2375 Hz. That is the clock: the pilot is its 8th
// harmonic and the RDS carrier its 24th. All phases are in cycles. For one thread; nothing allocates after
// construction.
class RdsSynchroniser {
public:
    explicit RdsSynchroniser(RdsGenerator& rds);

    // Full scale is 32768. Pushes the same length of time, at the modulator's rate, into the RDS unit's external ring,
    // and tells the unit the state of the signal.
    void Process(std::span<const float> composite, float rate, float modulator_rate);
    void PushWithoutData(int count, float modulator_rate);

private:
    void set_rate(float rate);
    float take_sample(float sample);  // answers the baseband, at a peak of about 1
    void follow_clock(float tone);
    float demodulate(float signal);
    float lock_weight() const;
    void push(float baseband, double clock_step);

    RdsGenerator& rds_;
    StreamFftFilter rds_band_, clock_band_, limited_clock_band_, in_phase_low_pass_, quadrature_low_pass_;
    std::vector<float> delay_;  // lets the signal wait for its clock, which passes two filters more
    size_t delay_position_ = 0;

    // Clock loop: the tone's products with sine and cosine, summed over one of its periods.
    struct Products {
        double sine = 0, cosine = 0;
    };
    std::vector<Products> window_;
    size_t window_position_ = 0;
    Products sums_;
    double nominal_step_ = 0, clock_phase_ = 0, mean_correction_ = 0;

    // Carrier loop: seeks the phase at which the demodulated signal is strongest.
    double carrier_offset_ = 0;
    float early_ = 0, on_time_ = 0, late_ = 0;
    float in_phase_level_ = 0, quadrature_level_ = 0, peak_level_ = 0;
    double error_ratio_ = 1;  // quadrature over in-phase level

    // Towards the modulator. Its clock follows only the mean correction, without the loop's jitter.
    double output_phase_ = 0;
    double output_position_ = 0;  // of the next output between the last two inputs
    float last_baseband_ = 0;
};
