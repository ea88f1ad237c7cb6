#include "stereogen/idle/modules/stereo/StereoKinds.h"

#include <algorithm>

#include "stereogen/modules/base/StGenModule.h"

namespace {

float* as_floats(std::complex<float>* samples) {
    return reinterpret_cast<float*>(samples);
}

// A stereo spectrum without its last bin takes as much room as the samples.
int spectrum_floats(const StGenModule& module) {
    return 2 * module.fft_size;
}

void write_output(StereoOutput kind, std::complex<float>* output, const std::complex<float>* input,
                  const std::complex<float>* band, int count) {
    if (kind == kOutputBand) std::copy_n(band, count, output);
    if (kind == kOutputRest) std::transform(input, input + count, band, output, std::minus<>());
}

bool needs_band(StereoOutput kind) {
    return kind == kOutputBand || kind == kOutputRest;
}

}  // namespace

void begin_stereo_filter(const StGenModule& module, const StereoFilterBlock& block, float* spectrum,
                         std::complex<float>* work) {
    const int floats = spectrum_floats(module);
    if (block.input_kind == kInputSpectrum || block.input_kind == kInputSpectrumToSamples) {
        std::copy_n(as_floats(block.input), floats, spectrum);
        std::fill_n(spectrum + floats, 4, 0.0f);
        if (block.input_kind == kInputSpectrumToSamples) {
            module.InverseFftStereo(spectrum, module.fft_order, work);
            std::copy_n(work, module.fft_size, block.input);
        }
    } else {
        module.ForwardFftStereo(spectrum, module.fft_order, block.input);
    }
    if (block.first_kind == kOutputSpectrum) std::copy_n(spectrum, floats, as_floats(block.first));
}

void end_stereo_filter(const StGenModule& module, const StereoFilterBlock& block, const float* spectrum,
                       std::complex<float>* work) {
    if (needs_band(block.first_kind) || needs_band(block.second_kind) || block.input_kind == kInputSamplesToBand ||
        block.input_kind == kInputSamplesToRest) {
        module.InverseFftStereo(spectrum, module.fft_order, work);
        write_output(block.first_kind, block.first, block.input, work, block.count);
        write_output(block.second_kind, block.second, block.input, work, block.count);
    }
    if (block.input_kind == kInputSamplesToBand) write_output(kOutputBand, block.input, block.input, work, block.count);
    if (block.input_kind == kInputSamplesToRest) write_output(kOutputRest, block.input, block.input, work, block.count);
    if (block.input_kind == kInputSamplesToSpectrum) {
        module.ForwardFftStereo(as_floats(work), module.fft_order, block.input);
        std::copy_n(as_floats(work), spectrum_floats(module), as_floats(block.input));
    }
}
