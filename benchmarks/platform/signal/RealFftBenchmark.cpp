#include <cstdlib>
#include <random>
#include <vector>

#include <benchmark/benchmark.h>
#include <fftw3.h>

#include "platform/signal/RealFft.h"

// Our transforms against FFTW's own real plans, which don't divide by the length. Set FFT_PLANS to a
// file of "Corvex -measure_fft_plans" to compare measured plans.
namespace {

struct Buffers {
    float* signal;
    std::complex<float>* spectrum;

    explicit Buffers(int length)
        : signal(fftwf_alloc_real(static_cast<size_t>(length) + 2)),
          spectrum(reinterpret_cast<std::complex<float>*>(fftwf_alloc_complex(static_cast<size_t>(length) / 2 + 1))) {
        std::minstd_rand random(1);
        std::uniform_real_distribution<float> distribution(-1, 1);
        for (int i = 0; i < length; ++i) signal[i] = distribution(random);
        for (int i = 0; i <= length / 2; ++i) spectrum[i] = {distribution(random), distribution(random)};
    }
    ~Buffers() {
        fftwf_free(signal);
        fftwf_free(spectrum);
    }
    fftwf_complex* Bins() { return reinterpret_cast<fftwf_complex*>(spectrum); }
};

void LoadPlans() {
    static const bool done = [] {
        const char* path = std::getenv("FFT_PLANS");
        return path && platform::CRealFft::LoadMeasuredPlans(path);
    }();
    benchmark::DoNotOptimize(done);
}

void BM_ForwardFftw(benchmark::State& state) {
    LoadPlans();
    const int length = static_cast<int>(state.range(0));
    Buffers buffers(length);
    fftwf_plan plan = fftwf_plan_dft_r2c_1d(length, buffers.signal, buffers.Bins(), FFTW_ESTIMATE);
    for (auto _ : state) fftwf_execute_dft_r2c(plan, buffers.signal, buffers.Bins());
    fftwf_destroy_plan(plan);
}

void BM_Forward(benchmark::State& state) {
    LoadPlans();
    const platform::CRealFft fft(static_cast<int>(state.range(0)));
    Buffers buffers(fft.GetLength());
    for (auto _ : state) fft.Forward(buffers.signal, buffers.spectrum);
}

void InverseFftw(benchmark::State& state, unsigned flags) {
    LoadPlans();
    const int length = static_cast<int>(state.range(0));
    Buffers buffers(length);
    fftwf_plan plan = fftwf_plan_dft_c2r_1d(length, buffers.Bins(), buffers.signal, FFTW_ESTIMATE | flags);
    for (auto _ : state) fftwf_execute_dft_c2r(plan, buffers.Bins(), buffers.signal);
    fftwf_destroy_plan(plan);
}

void BM_InverseFftw(benchmark::State& state) {
    InverseFftw(state, FFTW_PRESERVE_INPUT);
}
void BM_InverseFftwSpoilingInput(benchmark::State& state) {
    InverseFftw(state, 0);
}

void BM_Inverse(benchmark::State& state) {
    LoadPlans();
    const platform::CRealFft fft(static_cast<int>(state.range(0)));
    Buffers buffers(fft.GetLength());
    for (auto _ : state) fft.Inverse(buffers.spectrum, buffers.signal);
}

void Lengths(benchmark::internal::Benchmark* benchmark) {
    for (const int length : {256, 1024, 4096, 5120, 16384, 20480, 65536}) benchmark->Arg(length);
}

BENCHMARK(BM_ForwardFftw)->Apply(Lengths);
BENCHMARK(BM_Forward)->Apply(Lengths);
BENCHMARK(BM_InverseFftw)->Apply(Lengths);
BENCHMARK(BM_InverseFftwSpoilingInput)->Apply(Lengths);
BENCHMARK(BM_Inverse)->Apply(Lengths);

}  // namespace
