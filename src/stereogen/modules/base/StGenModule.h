#pragma once

#include <complex>

#include "stereogen/base/buffers/ScratchSet.h"

// Base of the generator's processing modules: the geometry of FFT frames, work memory, and the transforms.
//
// Stereo audio is interleaved (left, right), which is also a complex sample left + j right. Lengths "in floats" count
// single floats of it. A stereo spectrum has four floats for each of its 2^order / 2 + 1 bins: left real, left
// imaginary, right real, right imaginary.
//
// A module is used by one thread at a time; its work memory belongs to that thread and holds nothing between
// operations.
class StGenModule {
public:
    StGenModule() = default;
    virtual ~StGenModule() = default;
    StGenModule(const StGenModule&) = delete;
    StGenModule& operator=(const StGenModule&) = delete;

    virtual void Reset();
    virtual void Hook() {}
    virtual void ProcessBlock();  // appends the input block to the output ring

    void BindScratch(ScratchSet& scratch);
    void set_fft_order(int order);  // the crossfade and block lengths stay

    // Real transforms of 2^order samples; source and destination may be the same.
    static void ForwardFft(const float* source, float* spectrum, int order);
    static void InverseFft(const float* spectrum, float* destination, int order);
    static void ForwardFftInPlace(float* buffer, int order) { ForwardFft(buffer, buffer, order); }
    static void InverseFftInPlace(float* buffer, int order) { InverseFft(buffer, buffer, order); }

    // The same for twice as many samples, such as a stereo block taken as one real signal.
    static void ForwardFftX2(const float* source, float* spectrum, int order) {
        ForwardFft(source, spectrum, order + 1);
    }
    static void ForwardFftInPlaceX2(float* buffer, int order) { ForwardFftInPlace(buffer, order + 1); }
    static void InverseFftInPlaceX2(float* buffer, int order) { InverseFftInPlace(buffer, order + 1); }

    // Half a cosine from 0 to 1. It stays flat for a tenth of the length at each end; a steep one for a quarter.
    static void BuildFadeWindow(float* window, int length, bool steep);

    // These use work_a and work_b. The buffers may not be there, and may not be the same.
    void ForwardFftStereo(float* stereo_spectrum, int order, const std::complex<float>* samples) const;
    void InverseFftStereo(const float* stereo_spectrum, int order, std::complex<float>* samples) const;

    // Between 2^fft_order samples and 2 or 4 times as many, in place; see fft_downsample for the amplitudes.
    void FftDownsample(float* buffer, int factor, bool spectrum_only) const;
    void FftUpsample(float* buffer, int factor) const;

    float sample_rate = 0;  // Hz, set by the owner

    int fft_order = 13;
    int fft_size = 8192;   // complex samples
    int fft_mask = 8191;   // fft_size - 1
    int half_size = 4096;  // fft_size / 2
    int half_mask = 4095;

protected:
    int crossfade_shift = 2;   // crossfade_len = half_size >> crossfade_shift
    int crossfade_len = 1024;  // samples
    int frame_divisor = 0;     // frame geometry as configured by overlapping modules
    int frame_parameter = 0;

    int span_floats = 14272;
    int block_floats = 14336;   // of an input or output block
    int middle_floats = 12288;  // of a frame outside both crossfades
    int out_ring_len = 14338;   // floats
    int out_ring_pos = 0;       // write position in out_ring
    int out_ring_mark = 14337;

    float state_left = 0, state_right = 0;  // kept between blocks

    // Block memory belongs to the derived module.
    float* in_block = nullptr;
    float* out_ring = nullptr;
    float* window_buffer = nullptr;

    std::complex<float>* frame_buffer = nullptr;
    float* work_a = nullptr;
    float* work_b = nullptr;
};

// Copies total samples. The first and last edge samples are multiplied by the weights (indexed like the samples) where
// asked for; where head and tail overlap, the tail counts.
void copy_with_edge_weights(float* destination, const float* source, int total, int edge, bool weight_head,
                            bool weight_tail, const float* weights);

// The same, but the weighted head is added to what the destination holds. Mind the order of the arguments.
void overlap_add_with_edge_weights(const float* source, float* destination, int total, int edge, bool add_head,
                                   bool weight_tail, const float* weights);
