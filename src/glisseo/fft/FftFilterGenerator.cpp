#include "glisseo/fft/FftFilterGenerator.h"

#include <algorithm>
#include <deque>

#include "glisseo/fft/FirDesign.h"
#include "nfcommonlib/threads/NeverDestroyed.h"

namespace {

using Taps = std::vector<double>;

Taps ScaledTaps(Taps taps, double factor) {
    for (double& tap : taps) tap *= factor;
    return taps;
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
    if (kind < kLowPass || kind > kBandStop) return nullptr;
    return MakeKernel(ScaledTaps(
        DesignFir(static_cast<FirKind>(kind), GetTapCount(), frequency1 / sampleRate, frequency2 / sampleRate), gain));
}

FftKernel CFFT_Filter_Generator::DesignLowPass(double frequency, double sampleRate, double gain) {
    return DesignFilter(kLowPass, frequency, 0, sampleRate, gain);
}

FftKernel CFFT_Filter_Generator::DesignBandPass(double from, double to, double sampleRate, double gain) {
    return DesignFilter(kBandPass, from, to, sampleRate, gain);
}

FftKernel CFFT_Filter_Generator::DesignTwoBandPass(double from1, double to1, double from2, double to2,
                                                   double sampleRate, double gain1, double gain2) {
    const auto bandPass = [&](double from, double to, double gain) {
        return ScaledTaps(DesignFir(FirKind::BandPass, GetTapCount(), from / sampleRate, to / sampleRate), gain);
    };
    Taps taps = bandPass(from1, to1, gain1);
    const Taps more = bandPass(from2, to2, gain2);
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
