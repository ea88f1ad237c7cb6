#include "RealTime.h"
#include "glisseo/fft/FftSpectrum.h"
#include "glisseo/rds/RdsDemod.h"

namespace {

// In composite signals of 192 kHz.
void RdsReceiver(benchmark::State& state) {
    CRdsDemod demod;
    const std::vector<int32_t> composite = ProgrammeInt(4 * kBlock);
    for (auto _ : state) demod.Process(composite.data(), 192000, 4 * kBlock);
    CountChannels(state, 1);
}
BENCHMARK(RdsReceiver);

void Spectrum(benchmark::State& state) {
    CFFT_Spectrum spectrum;
    spectrum.Init(12);
    const std::vector<int32_t> samples = ProgrammeInt();
    for (auto _ : state) spectrum.Feed(samples.data(), kBlock);
    CountChannels(state, 1);
}
BENCHMARK(Spectrum);

}  // namespace
