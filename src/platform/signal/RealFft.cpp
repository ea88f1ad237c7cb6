#include "platform/signal/RealFft.h"

#include <algorithm>
#include <cstdint>
#include <map>
#include <mutex>
#include <new>
#include <numbers>
#include <stdexcept>
#include <utility>
#include <vector>

#include <fftw3.h>

#include "platform/signal/TargetClones.h"

namespace platform {

namespace {

using Bin = std::complex<float>;

// FFTW's planner, its wisdom and the destruction of plans share state without locks; executing a plan does not.
std::mutex& PlannerMutex() {
    static std::mutex mutex;
    return mutex;
}

struct PlanDeleter {
    void operator()(fftwf_plan plan) const { fftwf_destroy_plan(plan); }
};
using PlanPtr = std::unique_ptr<std::remove_pointer_t<fftwf_plan>, PlanDeleter>;

struct FftwDeleter {
    void operator()(void* memory) const { fftwf_free(memory); }
};
using FftwFloats = std::unique_ptr<float[], FftwDeleter>;

FftwFloats AllocateFloats(int count) {
    FftwFloats memory(fftwf_alloc_real(static_cast<size_t>(count)));
    if (!memory) throw std::bad_alloc();
    return memory;
}

fftwf_complex* AsFftw(const void* memory) {
    return static_cast<fftwf_complex*>(const_cast<void*>(memory));
}

// Tries more than FFTW_MEASURE does, but for what has never won. That takes seconds for each length, and makes the
// longest transforms of the stereo generator a third faster.
constexpr unsigned kThorough = FFTW_PATIENT | FFTW_NO_DFT_R2HC | FFTW_NO_BUFFERING | FFTW_NO_INDIRECT_OP;

unsigned GetMeasuringEffort(int length) {
    return length == 16384 || length == 65536 ? kThorough : FFTW_MEASURE;
}

// FFTW's fast plans want their memory at multiples of 16 bytes.
bool IsAligned(const void* memory) {
    return reinterpret_cast<uintptr_t>(memory) % 16 == 0;
}

template <int kFloats, class Body>
[[gnu::noinline]] void RunOnStack(const Body& body) {
    alignas(64) float memory[kFloats];
    body(memory);
}

// Lends working memory for one transform. It lies on the caller's stack, so threads share nothing and nothing is
// allocated; only lengths above 65536, which no audio thread uses, take it from the heap.
template <class Body>
void WithScratch(int floats, const Body& body) {
    if (floats <= 8192) {
        RunOnStack<8192>(body);
    } else if (floats <= 131072) {
        RunOnStack<131072>(body);
    } else {
        body(AllocateFloats(floats).get());
    }
}

typedef float Lanes __attribute__((vector_size(32), aligned(4), may_alias));

// The step between a complex transform of `size` points and the real one of twice the length, for both directions:
// with a = in[k] and b = conj(in[size - k]), out[k] = s + t and out[size - k] = conj(s - t), where s = (a + b) * scale
// and t = (a - b) * factors[k]. Bins 0 and `size` are the caller's. In and out may be the same.
//
// This does it for four bins from each end. Those at the upper end may be left out, or count as zero.
template <bool kReadsUpper, bool kWritesUpper>
[[gnu::always_inline]] inline void FoldFour(const Bin* in, Bin* out, const Bin* factors, int size, float scale,
                                            int low) {
    const Lanes conjugate = {1, -1, 1, -1, 1, -1, 1, -1};
    const int high = size - low - 3;
    const Lanes a = *reinterpret_cast<const Lanes*>(in + low);
    Lanes b = {};
    if constexpr (kReadsUpper) {
        const Lanes upper = *reinterpret_cast<const Lanes*>(in + high);
        b = __builtin_shufflevector(upper, upper, 6, 7, 4, 5, 2, 3, 0, 1) * conjugate;  // bins reversed
    }
    const Lanes f = *reinterpret_cast<const Lanes*>(factors + low);
    const Lanes realParts = __builtin_shufflevector(f, f, 0, 0, 2, 2, 4, 4, 6, 6);
    const Lanes imaginaryParts = __builtin_shufflevector(f, f, 1, 1, 3, 3, 5, 5, 7, 7);
    const Lanes d = a - b;
    const Lanes s = (a + b) * scale;
    const Lanes t =
        d * realParts - __builtin_shufflevector(d, d, 1, 0, 3, 2, 5, 4, 7, 6) * (imaginaryParts * conjugate);
    if constexpr (kWritesUpper) {
        const Lanes mirrored = (s - t) * conjugate;
        *reinterpret_cast<Lanes*>(out + low) = s + t;
        *reinterpret_cast<Lanes*>(out + high) = __builtin_shufflevector(mirrored, mirrored, 6, 7, 4, 5, 2, 3, 0, 1);
    } else {
        *reinterpret_cast<Lanes*>(out + low) = s + t;
    }
}

CORVEX_TARGET_CLONES void Fold(const Bin* in, Bin* out, const Bin* factors, int size, float scale) {
    int low = 1;
    for (; low + 3 < size - low - 3; low += 4) FoldFour<true, true>(in, out, factors, size, scale, low);
    for (; low <= size - low; ++low) {
        const Bin a = in[low], b = std::conj(in[size - low]), f = factors[low], d = a - b;
        const Bin s = (a + b) * scale;
        const Bin t(d.real() * f.real() - d.imag() * f.imag(), d.real() * f.imag() + d.imag() * f.real());
        out[low] = s + t;
        out[size - low] = std::conj(s - t);
    }
}

// For spectra that end after so many bins, as IsQuarter has them: nothing above is written, or read.
CORVEX_TARGET_CLONES void FoldToLow(const Bin* in, Bin* out, const Bin* factors, int size, float scale, int bins) {
    for (int low = 1; low < bins; low += 4) FoldFour<true, false>(in, out, factors, size, scale, low);
}
CORVEX_TARGET_CLONES void FoldFromLow(const Bin* in, Bin* out, const Bin* factors, int size, float scale, int bins) {
    for (int low = 1; low < bins; low += 4) FoldFour<false, true>(in, out, factors, size, scale, low);
}

// Whether the bins are those of a quarter of the length or less, in whole groups of four behind the first.
bool IsQuarter(int bins, int length) {
    return bins % 4 == 1 && bins <= length / 8 + 1;
}

}  // namespace

// A real signal is transformed as a complex one of half the length. FFTW's own real plans are no faster, and they
// allocate memory in every call when they must spare their input or work in place.
struct CRealFft::Plans {
    int size;                  // of the complex transform
    PlanPtr forward, inverse;  // from one aligned memory to another
    std::vector<Bin> forwardFactors, inverseFactors;

    enum class Search { Quick, Measure };
    Plans(int length, Search search) : size(length / 2) {
        const FftwFloats from = AllocateFloats(length), to = AllocateFloats(length);
        const auto plan = [&](int direction, unsigned effort) {
            return PlanPtr(fftwf_plan_dft_1d(size, AsFftw(from.get()), AsFftw(to.get()), direction, effort));
        };
        const auto find = [&](int direction) {
            if (search == Search::Measure) return plan(direction, GetMeasuringEffort(length));
            PlanPtr thorough = plan(direction, kThorough | FFTW_WISDOM_ONLY);
            return thorough ? std::move(thorough) : plan(direction, FFTW_ESTIMATE);  // that knows FFTW_MEASURE's
        };
        forward = find(FFTW_FORWARD);
        inverse = find(FFTW_BACKWARD);
        if (!forward || !inverse) throw std::runtime_error("No FFT plan for this length");
        for (int k = 0; k <= size / 2; ++k) {
            const auto factor = std::polar(0.5, std::numbers::pi * (0.5 + static_cast<double>(k) / size));
            forwardFactors.emplace_back(std::conj(factor));
            inverseFactors.emplace_back(factor / static_cast<double>(size));
        }
    }

    void FinishForward(const Bin* folded, Bin* spectrum) const {
        const Bin first = folded[0];
        Fold(folded, spectrum, forwardFactors.data(), size, 0.5f);
        spectrum[0] = first.real() + first.imag();
        spectrum[size] = first.real() - first.imag();
    }
    void FinishForwardLow(const Bin* folded, Bin* spectrum, int bins) const {
        FoldToLow(folded, spectrum, forwardFactors.data(), size, 0.5f, bins);
        spectrum[0] = folded[0].real() + folded[0].imag();
    }

    // Also divides by the length. The imaginary parts of the first and last bin mean nothing and are ignored.
    void PrepareInverse(const Bin* spectrum, Bin* folded) const {
        const float scale = 0.5f / static_cast<float>(size);
        const float first = spectrum[0].real() * scale, last = spectrum[size].real() * scale;
        Fold(spectrum, folded, inverseFactors.data(), size, scale);
        folded[0] = {first + last, first - last};
    }
    void PrepareInverseLow(const Bin* spectrum, Bin* folded, int bins) const {
        const float scale = 0.5f / static_cast<float>(size);
        std::fill_n(folded + bins, size + 1 - 2 * bins, Bin());
        FoldFromLow(spectrum, folded, inverseFactors.data(), size, scale, bins);
        folded[0] = spectrum[0].real() * scale * Bin(1, 1);
    }

    // Plans are few and stay for the life of the process, so objects come and go without planning again.
    static std::shared_ptr<const Plans> Get(int length) {
        if (length < 2 || length % 2 != 0) throw std::invalid_argument("FFT length must be even");
        const std::lock_guard lock(PlannerMutex());
        static std::map<int, std::shared_ptr<const Plans>> plansByLength;
        auto& plans = plansByLength[length];
        if (!plans) plans = std::make_shared<const Plans>(length, Search::Quick);
        return plans;
    }
};

CRealFft::CRealFft(int length) : length_(length), plans_(Plans::Get(length)) {}
CRealFft::~CRealFft() = default;
CRealFft::CRealFft(CRealFft&&) noexcept = default;
CRealFft& CRealFft::operator=(CRealFft&&) noexcept = default;

void CRealFft::Forward(const float* signal, std::complex<float>* spectrum) const {
    const Plans& plans = *plans_;
    const bool alignedSignal = IsAligned(signal);
    if (alignedSignal && IsAligned(spectrum) && static_cast<const void*>(signal) != spectrum) {
        fftwf_execute_dft(plans.forward.get(), AsFftw(signal), AsFftw(spectrum));
        plans.FinishForward(spectrum, spectrum);
        return;
    }
    WithScratch(alignedSignal ? length_ : 2 * length_, [&](float* scratch) {
        const float* from = alignedSignal ? signal : std::copy_n(signal, length_, scratch + length_) - length_;
        fftwf_execute_dft(plans.forward.get(), AsFftw(from), AsFftw(scratch));
        plans.FinishForward(reinterpret_cast<const Bin*>(scratch), spectrum);
    });
}

void CRealFft::Inverse(const std::complex<float>* spectrum, float* signal) const {
    const Plans& plans = *plans_;
    const bool alignedSignal = IsAligned(signal);
    WithScratch(alignedSignal ? length_ : 2 * length_, [&](float* scratch) {
        float* const to = alignedSignal ? signal : scratch + length_;
        plans.PrepareInverse(spectrum, reinterpret_cast<Bin*>(scratch));
        fftwf_execute_dft(plans.inverse.get(), AsFftw(scratch), AsFftw(to));
        if (!alignedSignal) std::copy_n(to, length_, signal);
    });
}

void CRealFft::Forward(const float* signal, float* spectrum) const {
    Forward(signal, reinterpret_cast<Bin*>(spectrum));
}

void CRealFft::Inverse(const float* spectrum, float* signal) const {
    Inverse(reinterpret_cast<const Bin*>(spectrum), signal);
}

void CRealFft::ForwardLow(const float* signal, float* spectrum, int bins) const {
    if (!IsQuarter(bins, length_)) {
        return WithScratch(length_ + 2, [&](float* whole) {
            Forward(signal, whole);
            std::copy_n(whole, 2 * bins, spectrum);
        });
    }
    WithScratch(2 * length_, [&](float* scratch) {
        const float* const from =
            IsAligned(signal) ? signal : std::copy_n(signal, length_, scratch + length_) - length_;
        fftwf_execute_dft(plans_->forward.get(), AsFftw(from), AsFftw(scratch));
        plans_->FinishForwardLow(reinterpret_cast<const Bin*>(scratch), reinterpret_cast<Bin*>(spectrum), bins);
    });
}

void CRealFft::InverseLow(const float* spectrum, float* signal, int bins) const {
    if (!IsQuarter(bins, length_)) {
        return WithScratch(length_ + 2, [&](float* whole) {
            std::fill(std::copy_n(spectrum, 2 * bins, whole), whole + length_ + 2, 0.0f);
            Inverse(whole, signal);
        });
    }
    WithScratch(2 * length_, [&](float* scratch) {
        float* const to = IsAligned(signal) ? signal : scratch + length_;
        plans_->PrepareInverseLow(reinterpret_cast<const Bin*>(spectrum), reinterpret_cast<Bin*>(scratch), bins);
        fftwf_execute_dft(plans_->inverse.get(), AsFftw(scratch), AsFftw(to));
        if (to != signal) std::copy_n(to, length_, signal);
    });
}

bool CRealFft::LoadMeasuredPlans(const char* path) {
    const std::lock_guard lock(PlannerMutex());
    return fftwf_import_wisdom_from_filename(path) != 0;
}

bool CRealFft::MeasureAndSavePlans(const char* path, std::span<const int> lengths) {
    const std::lock_guard lock(PlannerMutex());
    for (const int length : lengths) Plans(length, Plans::Search::Measure);
    return fftwf_export_wisdom_to_filename(path) != 0;
}

}  // namespace platform
