#pragma once

#include <memory>
#include <vector>

// The interpolator under both resamplers: a Kaiser-windowed sinc that can be read at any time between two samples.
// All channels run in step, the gain is 1, and the ratio may change with every call without a click.
//
// Reading a time t needs GetHalfWidth() input samples on either side of it. Time counts in input samples from the start
// of the caller's buffers, so the caller keeps the history and moves it on after each call.
class CPolyphaseFilter {
public:
    struct Design {
        double windowSamples = 15.0;  // full width at ratio 1 and above; wider below, by 1 / ratio
        double rollOff = 0.95;        // -6 dB point as a fraction of the lower Nyquist frequency
        double kaiserAlpha = 8.0;
        bool operator==(const Design&) const = default;
    };

    // Builds the coefficients (some milliseconds when no other filter of the process has the same).
    CPolyphaseFilter(const Design& design, double ratio, int maxHalfWidth);

    // Ratio is output rate / input rate. Small changes keep the coefficients; when the output rate falls clearly below
    // what they were made for, new ones are built, which allocates.
    void SetRatio(double ratio);

    // Writes every output sample whose time lies before endTime and returns their number, at most maxOutput. time is
    // that of the first output sample and moves on to the next one.
    int Process(const float* const* input, float* const* output, int channels, double& time, double endTime,
                int maxOutput) const;

    int GetHalfWidth() const;

    struct Bank;

private:
    Design design_;
    int maxHalfWidth_;
    double ratio_ = 0.0;
    std::shared_ptr<const Bank> bank_;
};
