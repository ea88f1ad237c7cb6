#pragma once

#include <complex>

class StGenModule;

// Modules that filter stereo blocks say with these kinds what their buffers hold and receive. "Band" is the filtered
// signal, "rest" the input without it.
enum StereoInput {
    kInputSamples = 0,            // stays
    kInputSamplesToBand = 2,      // becomes the band
    kInputSamplesToRest = 3,      // becomes the rest
    kInputSpectrum = 4,           // a stereo spectrum without its last bin; stays
    kInputSpectrumToSamples = 5,  // the same; becomes its samples, unfiltered
    kInputSamplesToSpectrum = 7,  // becomes its stereo spectrum without the last bin, unfiltered
};

enum StereoOutput {
    kOutputNone = 1,
    kOutputBand = 2,
    kOutputRest = 3,      // not with kInputSpectrum
    kOutputSpectrum = 7,  // the unfiltered stereo spectrum without its last bin; first output only
};

// A block of 2^fft_order stereo samples on its way through a filter. Outputs receive count samples; they may be null
// when their kind is kOutputNone. All buffers are different, and none is a work area of the scratch set.
struct StereoFilterBlock {
    std::complex<float>* input;
    std::complex<float>* first;
    std::complex<float>* second;
    int count;
    StereoInput input_kind;
    StereoOutput first_kind;
    StereoOutput second_kind;
};

// The two halves of a stereo filter: fill the spectrum, and after the module has changed it, serve the outputs. Work
// has room for a stereo spectrum.
void begin_stereo_filter(const StGenModule& module, const StereoFilterBlock& block, float* spectrum,
                         std::complex<float>* work);
void end_stereo_filter(const StGenModule& module, const StereoFilterBlock& block, const float* spectrum,
                       std::complex<float>* work);
