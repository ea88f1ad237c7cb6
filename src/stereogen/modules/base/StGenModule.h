#pragma once

#include <complex>

#include "stereogen/base/buffers/ScratchSet.h"
#include "stereogen/modules/base/StGenModuleIdle.h"

// Base of the generator's processing modules: the geometry of FFT frames, work memory, and the transforms.
//
// A module is used by one thread at a time; its work memory belongs to that thread and holds nothing between
// operations.
class StGenModule : public StGenModuleIdle {
public:
    StGenModule() = default;
    StGenModule(const StGenModule&) = delete;
    StGenModule& operator=(const StGenModule&) = delete;

    virtual void Reset() {}

    void BindScratch(ScratchSet& scratch);
    void set_fft_order(int order);

    // Real transforms of 2^order samples; source and destination may be the same.
    static void ForwardFft(const float* source, float* spectrum, int order);
    static void InverseFft(const float* spectrum, float* destination, int order);
    static void ForwardFftInPlace(float* buffer, int order) { ForwardFft(buffer, buffer, order); }
    static void InverseFftInPlace(float* buffer, int order) { InverseFft(buffer, buffer, order); }

    float sample_rate = 0;  // Hz, set by the owner

    int fft_order = 13;
    int fft_size = 8192;
    int half_size = 4096;  // fft_size / 2

    // --- Idle: no program switches these on ---

    // Interleaved stereo (left, right), which is also a complex sample left + j right. A stereo spectrum has four
    // floats for each of its 2^order / 2 + 1 bins: left real, left imaginary, right real, right imaginary. These use
    // work_a and work_b. The buffers may not be there, and may not be the same.
    void ForwardFftStereo(float* stereo_spectrum, int order, const std::complex<float>* samples) const;
    void InverseFftStereo(const float* stereo_spectrum, int order, std::complex<float>* samples) const;

    // Transforms of a stereo block taken as one real signal of twice as many samples.
    static void ForwardFftX2(const float* source, float* spectrum, int order) {
        ForwardFft(source, spectrum, order + 1);
    }
    static void ForwardFftInPlaceX2(float* buffer, int order) { ForwardFftInPlace(buffer, order + 1); }
    static void InverseFftInPlaceX2(float* buffer, int order) { InverseFftInPlace(buffer, order + 1); }

    // Half a cosine from 0 to 1. It stays flat for a tenth of the length at each end; a steep one for a quarter.
    static void BuildFadeWindow(float* window, int length, bool steep);

    // Between 2^fft_order samples and 2 or 4 times as many, in place; see fft_downsample for the amplitudes.
    void FftDownsample(float* buffer, int factor, bool spectrum_only) const;
    void FftUpsample(float* buffer, int factor) const;

protected:
    float* work_a = nullptr;
    float* work_b = nullptr;
    std::complex<float>* frame_buffer = nullptr;  // idle
};
