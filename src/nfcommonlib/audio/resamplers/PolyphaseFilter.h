#pragma once

#include <memory>
#include <vector>

// The interpolator under both resamplers: a Kaiser-windowed sinc that can be read at any time between two samples.
// All channels run in step, the gain is 1, and the ratio may change with every call without a click.
//
// Time counts in input samples from the start of the caller's buffers. Reading a time needs maxHalfWidth samples on
// either side of it, so the caller keeps that much history and moves it on after each call.
class CPolyphaseFilter {
public:
    static constexpr int kMaxHalfWidth = 128;

    struct Design {
        double windowSamples = 15.0;  // full width at ratio 1 and above; wider below, by 1 / ratio
        double rollOff = 0.95;        // -6 dB point as a fraction of the lower Nyquist frequency
        double kaiserAlpha = 8.0;
        bool operator==(const Design&) const = default;
    };

    // maxHalfWidth is a multiple of 4. Filters of one design share their coefficients.
    CPolyphaseFilter(const Design& design, int maxHalfWidth);

    // Output rate / input rate for the coming calls. The first call builds the coefficients, and so does one that
    // lowers the output rate clearly below what they were made for: that takes up to a millisecond and allocates.
    void SetRatio(double ratio);

    // The ratio of two whole rates, kept exactly for ever and faster, for streams that are never steered. Calls
    // must start with a whole time and go on with the one returned; SetRatio may take over at any time, but not back.
    void SetExactRatio(int outputRate, int inputRate);

    // Writes every output sample whose time lies before endTime and returns their number, at most maxOutput. time is
    // that of the first output sample and moves on to the next one.
    int Process(const float* const* input, float* const* output, int channels, double& time, double endTime,
                int maxOutput) const;

    struct Bank;

private:
    Design design_;
    int maxHalfWidth_;
    double ratio_ = 1.0;
    std::shared_ptr<const Bank> bank_;
};
