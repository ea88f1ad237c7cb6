#include "stereogen/base/windows/FftSpecTable.h"

#include <algorithm>
#include <bit>
#include <exception>
#include <vector>

#include "stereogen/base/StGenLastError.h"

namespace {

std::vector<platform::CRealFft> plan_all() {
    std::vector<platform::CRealFft> specs;
    specs.reserve(FftSpecTable::kMaxOrder);
    for (int order = 1; order <= FftSpecTable::kMaxOrder; ++order) specs.emplace_back(1 << order);
    return specs;
}

const std::vector<platform::CRealFft>& specs() {
    static const std::vector<platform::CRealFft> table = plan_all();
    return table;
}

int log2_of(int factor) {
    return std::countr_zero(static_cast<unsigned>(factor));
}

}  // namespace

bool FftSpecTable::setup() {
    StGenClearFaultFlags();
    try {
        specs();
        return true;
    } catch (const std::exception&) {
        StGenSetLastError("ippsFFTInitAlloc_R_32f failed, unable to proceed.");
        StGenFaultFlags();
        return false;
    }
}

const platform::CRealFft& FftSpecTable::get(int order) {
    return specs()[order - 1];
}

void fft_forward(const float* source, float* spectrum, int order) {
    FftSpecTable::get(order).Forward(source, reinterpret_cast<std::complex<float>*>(spectrum));
}

void fft_inverse(const float* spectrum, float* destination, int order) {
    FftSpecTable::get(order).Inverse(reinterpret_cast<const std::complex<float>*>(spectrum), destination);
}

void fft_forward(const float* source, float* spectrum, int order, int bins) {
    const platform::CRealFft& fft = FftSpecTable::get(order);
    if (bins == fft.GetBinCount()) return fft.Forward(source, spectrum);
    fft.ForwardLow(source, spectrum, bins);
}

void fft_inverse(const float* spectrum, float* destination, int order, int bins) {
    const platform::CRealFft& fft = FftSpecTable::get(order);
    if (bins == fft.GetBinCount()) return fft.Inverse(spectrum, destination);
    fft.InverseLow(spectrum, destination, bins);
}

void fft_resample(const float* source, int from_order, float* destination, int to_order, float* work) {
    const int bins = (1 << std::min(from_order, to_order)) / 2 + 1;
    fft_forward(source, work, from_order, bins);
    fft_inverse(work, destination, to_order, bins);
}

void fft_downsample(float* buffer, int order, int factor, bool spectrum_only) {
    fft_forward(buffer, buffer, order + log2_of(factor));
    if (spectrum_only) return;
    buffer[(1 << order) + 1] = 0;  // the new Nyquist bin was a complex one
    fft_inverse(buffer, buffer, order);
}

void fft_upsample(float* buffer, int order, int factor) {
    fft_resample(buffer, order, buffer, order + log2_of(factor), buffer);
}
