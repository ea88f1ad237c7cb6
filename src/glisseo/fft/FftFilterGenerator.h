#pragma once

#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/signal/RealFft.h"

// Frequency response of a FIR filter, ready for CFFT_Instance of the same order: 2^order + 1 bins, real and imaginary
// part in turn. Copies share the memory.
using FftKernel = std::shared_ptr<const float[]>;

class CFFT_Filter_Generator;

// For callers that compute taps of their own.
struct FftDesignRecord {
    std::vector<double> taps, moreTaps;
    double gain = 1, moreGain = 1;
    CFFT_Filter_Generator* generator = nullptr;
};

// Designs linear-phase FIR filters of 2^order + 1 taps (windowed sinc, Blackman, 1 in the pass band) and turns taps
// into kernels. Frequencies are in the unit of the sample rate. Their delay is half an order's block, 2^order / 2
// samples. Any thread may design; designs are made one after another. Never on an audio thread.
class CFFT_Filter_Generator {
public:
    explicit CFFT_Filter_Generator(int order = 0);  // 0: SetOrder follows

    void SetOrder(int order);  // forgets the kernels that it kept
    int GetOrder() const { return order_; }
    int GetTapCount() const { return (1 << order_) + 1; }
    int GetFftSize() const { return 2 << order_; }

    enum Kind { kLowPass, kHighPass, kBandPass, kBandStop };  // as FirKind
    // A low-pass uses the first frequency, a high-pass the second. None for an unknown kind.
    FftKernel DesignFilter(int kind, double frequency1, double frequency2, double sampleRate, double gain = 1);
    FftKernel DesignLowPass(double frequency, double sampleRate, double gain = 1);
    FftKernel DesignBandPass(double from, double to, double sampleRate, double gain = 1);

    // At most GetTapCount() taps; missing ones are 0.
    FftKernel MakeKernel(std::span<const double> taps);
    FftKernel MakeKernelFromTaps(std::span<const float> taps);

    // --- Idle: no program switches these on ---
    void SetKeepKernels(bool keep);  // also holds every kernel itself, until the next SetOrder or FreeAll
    void FreeAll();
    FftKernel DesignTwoBandPass(double from1, double to1, double from2, double to2, double sampleRate, double gain1 = 1,
                                double gain2 = 1);
    FftDesignRecord CreateDesignRecord();
    FftKernel FinishDesignRecord(FftDesignRecord record);  // of its first taps, as they are

private:
    CSimpleMutex mutex_{"CFFT_Filter_Generator::mutex"};
    int order_ = 0;
    std::optional<platform::CRealFft> fft_;
    bool keepKernels_ = false;
    std::vector<FftKernel> kernels_;
};

// One generator for each order, shared by the whole process.
class CFFT_FilterGenMgr {
public:
    static constexpr int kMinOrder = 5, kMaxOrder = 15;
    // Null for an order outside the range.
    static CFFT_Filter_Generator* GetGenerator(int order);
};
