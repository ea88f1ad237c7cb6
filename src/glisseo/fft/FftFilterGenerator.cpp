#include "glisseo/fft/FftFilterGenerator.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <numbers>

#include "glisseo/fft/Windows.h"
#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

using Taps = std::vector<double>;
using std::numbers::pi;

// Windowed sinc; frequencies are relative to the sample rate. Edges at the very ends of the range stand for "all" and
// "nothing", which a normalised filter can only come close to.
Taps LowPassTaps(int count, double frequency) {
    const double edge = std::clamp(frequency, 1e-6, 0.5 - 1e-6);
    const int middle = count / 2;
    Taps taps(static_cast<size_t>(count));
    for (int i = 0; i < count; ++i) {
        const int k = i - middle;
        const double sinc = k == 0 ? 2 * edge : std::sin(2 * pi * edge * k) / (pi * k);
        taps[static_cast<size_t>(i)] = sinc * BlackmanWindow(i, count - 1);
    }
    return taps;
}

// Gain of symmetric taps at a frequency.
double GainAt(const Taps& taps, double frequency) {
    const auto middle = static_cast<double>(taps.size() / 2);
    double sum = 0;
    for (size_t i = 0; i < taps.size(); ++i)
        sum += taps[i] * std::cos(2 * pi * frequency * (static_cast<double>(i) - middle));
    return sum;
}

Taps Scaled(Taps taps, double factor) {
    for (double& tap : taps) tap *= factor;
    return taps;
}

// Gain 1 in the middle of the pass band.
Taps Normalised(Taps taps, double frequency) {
    const double gain = GainAt(taps, frequency);
    return Scaled(std::move(taps), std::abs(gain) > 1e-12 ? 1 / gain : 0);
}

Taps BandPassTaps(int count, double from, double to) {
    Taps taps = LowPassTaps(count, to);
    const Taps below = LowPassTaps(count, from);
    for (size_t i = 0; i < taps.size(); ++i) taps[i] -= below[i];
    return Normalised(std::move(taps), (from + to) / 2);
}

// What a filter with these taps leaves out.
Taps Complement(Taps taps) {
    for (double& tap : taps) tap = -tap;
    taps[taps.size() / 2] += 1;
    return taps;
}

Taps DesignTaps(int kind, int count, double from, double to) {
    switch (kind) {
        case CFFT_Filter_Generator::kLowPass:
            return Normalised(LowPassTaps(count, from), 0);
        case CFFT_Filter_Generator::kHighPass:
            return Normalised(Complement(LowPassTaps(count, to)), 0.5);
        case CFFT_Filter_Generator::kBandPass:
            return BandPassTaps(count, from, to);
        case CFFT_Filter_Generator::kBandStop:
            return Normalised(Complement(BandPassTaps(count, from, to)), 0);
        default:
            return {};
    }
}

}  // namespace

CFFT_Filter_Generator::CFFT_Filter_Generator(int order) {
    if (order > 0) SetOrder(order);
}

void CFFT_Filter_Generator::SetOrder(int order) {
    const CGrabSimpleMutex grab(&mutex_, "SetOrder");
    kernels_.clear();
    order_ = order;
    fft_.emplace(GetFftSize());
}

void CFFT_Filter_Generator::SetKeepKernels(bool keep) {
    const CGrabSimpleMutex grab(&mutex_, "SetKeepKernels");
    keepKernels_ = keep;
}

void CFFT_Filter_Generator::FreeAll() {
    const CGrabSimpleMutex grab(&mutex_, "FreeAll");
    kernels_.clear();
    fft_.reset();
}

FftKernel CFFT_Filter_Generator::DesignFilter(int kind, double frequency1, double frequency2, double sampleRate,
                                              double gain) {
    const Taps taps = DesignTaps(kind, GetTapCount(), frequency1 / sampleRate, frequency2 / sampleRate);
    return taps.empty() ? nullptr : MakeKernel(Scaled(taps, gain));
}

FftKernel CFFT_Filter_Generator::DesignLowPass(double frequency, double sampleRate, double gain) {
    return DesignFilter(kLowPass, frequency, 0, sampleRate, gain);
}

FftKernel CFFT_Filter_Generator::DesignBandPass(double from, double to, double sampleRate, double gain) {
    return DesignFilter(kBandPass, from, to, sampleRate, gain);
}

FftKernel CFFT_Filter_Generator::DesignTwoBandPass(double from1, double to1, double from2, double to2,
                                                   double sampleRate, double gain1, double gain2) {
    Taps taps = Scaled(BandPassTaps(GetTapCount(), from1 / sampleRate, to1 / sampleRate), gain1);
    const Taps more = Scaled(BandPassTaps(GetTapCount(), from2 / sampleRate, to2 / sampleRate), gain2);
    for (size_t i = 0; i < taps.size(); ++i) taps[i] += more[i];
    return MakeKernel(taps);
}

FftDesignRecord CFFT_Filter_Generator::CreateDesignRecord() {
    const Taps zeros(static_cast<size_t>(GetTapCount()));
    return {zeros, zeros, 1, 1, this};
}

FftKernel CFFT_Filter_Generator::FinishDesignRecord(FftDesignRecord record) {
    return MakeKernel(record.taps);
}

FftKernel CFFT_Filter_Generator::MakeKernel(std::span<const double> taps) {
    return MakeKernelFromTaps(std::vector<float>(taps.begin(), taps.end()));
}

FftKernel CFFT_Filter_Generator::MakeKernelFromTaps(std::span<const float> taps) {
    const CGrabSimpleMutex grab(&mutex_, "MakeKernel");
    if (!fft_) return nullptr;
    auto kernel = std::make_unique<float[]>(static_cast<size_t>(GetFftSize()) + 2);
    std::copy_n(taps.begin(), std::min(taps.size(), static_cast<size_t>(GetTapCount())), kernel.get());
    fft_->Forward(kernel.get(), kernel.get());
    FftKernel result(std::move(kernel));
    if (keepKernels_) kernels_.push_back(result);
    return result;
}

CFFT_Filter_Generator* CFFT_FilterGenMgr::GetGenerator(int order) {
    if (order < kMinOrder || order > kMaxOrder) return nullptr;
    struct Generators : std::deque<CFFT_Filter_Generator> {
        Generators() {
            for (int k = kMinOrder; k <= kMaxOrder; ++k) emplace_back(k);
        }
    };
    static CNeverDestroyed<Generators> generators;
    return &generators.Get()[static_cast<size_t>(order - kMinOrder)];
}
