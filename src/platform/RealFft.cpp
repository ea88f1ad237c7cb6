#include "platform/RealFft.h"

#include <cstdint>
#include <map>
#include <mutex>
#include <new>
#include <stdexcept>

#include <fftw3.h>

namespace platform {

namespace {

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

fftwf_complex* AsFftw(const std::complex<float>* spectrum) {
    return reinterpret_cast<fftwf_complex*>(const_cast<std::complex<float>*>(spectrum));
}

bool IsAligned(const void* memory) {
    return fftwf_alignment_of(static_cast<float*>(const_cast<void*>(memory))) == 0;
}

__attribute__((target_clones("avx2", "default"), optimize("O3"))) void Scale(float* samples, int count, float factor) {
    for (int i = 0; i < count; ++i) samples[i] *= factor;
}

}  // namespace

// Plans are bound to the alignment of their memory and to whether input and output are the same.
struct CRealFft::Plans {
    PlanPtr forward[2][2];  // [in place][aligned]
    PlanPtr inverse[2][2];

    Plans(int length, unsigned effort) {
        const FftwFloats first = AllocateFloats(length + 2);
        const FftwFloats second = AllocateFloats(length + 2);
        for (const bool inPlace : {false, true}) {
            float* signal = first.get();
            auto* spectrum = reinterpret_cast<fftwf_complex*>(inPlace ? first.get() : second.get());
            for (const bool aligned : {false, true}) {
                const unsigned flags = effort | (aligned ? 0u : FFTW_UNALIGNED) | (inPlace ? 0u : FFTW_PRESERVE_INPUT);
                forward[inPlace][aligned].reset(fftwf_plan_dft_r2c_1d(length, signal, spectrum, flags));
                inverse[inPlace][aligned].reset(fftwf_plan_dft_c2r_1d(length, spectrum, signal, flags));
                if (!forward[inPlace][aligned] || !inverse[inPlace][aligned])
                    throw std::runtime_error("No FFT plan for this length");
            }
        }
    }

    // Plans are few and stay for the life of the process, so objects come and go without planning again.
    static std::shared_ptr<const Plans> Get(int length) {
        if (length < 2 || length % 2 != 0) throw std::invalid_argument("FFT length must be even");
        const std::lock_guard lock(PlannerMutex());
        static std::map<int, std::shared_ptr<const Plans>> plansByLength;
        auto& plans = plansByLength[length];
        if (!plans) plans = std::make_shared<const Plans>(length, FFTW_ESTIMATE);
        return plans;
    }
};

CRealFft::CRealFft(int length) : length_(length), plans_(Plans::Get(length)) {}
CRealFft::~CRealFft() = default;
CRealFft::CRealFft(CRealFft&&) noexcept = default;
CRealFft& CRealFft::operator=(CRealFft&&) noexcept = default;

void CRealFft::Forward(const float* signal, std::complex<float>* spectrum) const {
    const bool inPlace = static_cast<const void*>(signal) == spectrum;
    const bool aligned = IsAligned(signal) && IsAligned(spectrum);
    fftwf_execute_dft_r2c(plans_->forward[inPlace][aligned].get(), const_cast<float*>(signal), AsFftw(spectrum));
}

void CRealFft::Inverse(const std::complex<float>* spectrum, float* signal) const {
    const bool inPlace = static_cast<const void*>(spectrum) == signal;
    const bool aligned = IsAligned(signal) && IsAligned(spectrum);
    fftwf_execute_dft_c2r(plans_->inverse[inPlace][aligned].get(), AsFftw(spectrum), signal);
    Scale(signal, length_, 1.0f / static_cast<float>(length_));
}

bool CRealFft::LoadMeasuredPlans(const char* path) {
    const std::lock_guard lock(PlannerMutex());
    return fftwf_import_wisdom_from_filename(path) != 0;
}

bool CRealFft::MeasureAndSavePlans(const char* path, std::span<const int> lengths) {
    const std::lock_guard lock(PlannerMutex());
    for (const int length : lengths) Plans(length, FFTW_MEASURE);
    return fftwf_export_wisdom_to_filename(path) != 0;
}

}  // namespace platform
