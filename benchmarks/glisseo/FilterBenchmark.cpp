#include "RealTime.h"
#include "glisseo/crossovers/UtilityCrossover1.h"
#include "glisseo/crossovers/XoverPl.h"
#include "glisseo/equaliser/FftParametricEq.h"
#include "glisseo/equaliser/ParametricEQ.h"
#include "glisseo/fft/FftEqStage.h"
#include "glisseo/fft/FftSimpleFilter.h"
#include "glisseo/filters/MultiBiquad.h"
#include "glisseo/filters/NewBiquad.h"
#include "glisseo/idle/FftArbitraryFilterGenerator.h"

namespace {

void FftSimpleFilter(benchmark::State& state) {
    const int order = static_cast<int>(state.range(0));
    CFFT_SimpleFilter filter;
    filter.Init(order, kBlock, 1, CFFT_FilterGenMgr::GetGenerator(order)->DesignLowPass(15000, 48000).get(), false);
    std::vector<int32_t> samples = ProgrammeInt();
    void* const channels[] = {samples.data()};
    for (auto _ : state) filter.Process(channels, channels, kBlock);
    CountChannels(state, 1);
}
BENCHMARK(FftSimpleFilter)->Arg(6)->Arg(8)->Arg(10)->Arg(13);

void FftParametricEq(benchmark::State& state) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(48000, 1, 10, true);
    std::vector<float> samples = Programme(1024);
    for (auto _ : state) equaliser.ProcessChannelFloat(samples.data(), 0, 1024);
    CountChannels(state, 1, 1024);
}
BENCHMARK(FftParametricEq);

// One change of a slider, with six bands in use.
void FftParametricEqDesign(benchmark::State& state) {
    CFftParametricEq equaliser;
    equaliser.InitSimple(48000, 2, 10, true);
    for (size_t i = 0; i < 6; ++i) equaliser.bands[i * 5].gainDb = 6;
    for (auto _ : state) {
        equaliser.bands[0].gainDb = equaliser.bands[0].gainDb == 6 ? 5 : 6;
        equaliser.Update();
    }
}
BENCHMARK(FftParametricEqDesign)->Unit(benchmark::kMicrosecond);

void ParametricEqSection(benchmark::State& state) {
    CParametricEQ section;
    section.Design(kEqPeaking, 6, 1000, 48000, 1);
    const std::vector<float> samples = Programme();
    std::vector<float> work = samples;
    for (auto _ : state) {
        section.ProcessFloat(work.data(), kBlock);
        std::copy(samples.begin(), samples.end(), work.begin());
    }
    CountChannels(state, 1);
}
BENCHMARK(ParametricEqSection);

void BiquadCascade(benchmark::State& state) {
    const BiquadRow denominator = {1, 0, 0, 1, -1.958354, 0.9592035}, numerator = {0.9793893, 0, 0, 1, -2, 1};
    const std::vector<BiquadRow> denominators(4, denominator), numerators(4, numerator);
    CNewBiquad filter;
    filter.Load(denominators.data(), numerators.data(), 1, static_cast<int>(state.range(0)));
    const std::vector<float> samples = Programme();
    std::vector<float> out(samples.size());
    for (auto _ : state) filter.Process(samples.data(), out.data(), kBlock);
    CountChannels(state, 1);
}
BENCHMARK(BiquadCascade)->ArgName("order")->Arg(2)->Arg(4)->Arg(8);

void FftEqStage(benchmark::State& state) {
    CFftEqStage stage;
    stage.Init(8);
    std::vector<float> samples = Programme(256);
    const std::vector<float> gains(513, 0.9f);
    for (auto _ : state) stage.Process(samples.data(), samples.data(), gains.data());
    CountChannels(state, 1, 256);
}
BENCHMARK(FftEqStage);

void FilterFromMagnitude(benchmark::State& state) {
    CFFT_Arbitrary_Filter_Generator generator;
    generator.SetOrder(10, 4);
    const std::vector<float> magnitudes(513, 0.5f);
    for (auto _ : state) generator.MakeKernelFromMagnitude(magnitudes);
    CountChannels(state, 1, 1024);
}
BENCHMARK(FilterFromMagnitude);

template <class Crossover>
void Crossover4(benchmark::State& state) {
    Crossover crossover;
    crossover.Init(kBlock);
    crossover.SetBands(4, 48000);
    const std::vector<int32_t> samples = ProgrammeInt();
    std::vector<std::vector<int32_t>> bands(CXoverTemplate::kMaxBands, samples);
    std::vector<int32_t*> pointers;
    for (auto& band : bands) pointers.push_back(band.data());
    for (auto _ : state) crossover.ProcessInt(samples.data(), pointers.data(), kBlock);
    CountChannels(state, 1);
}
BENCHMARK(Crossover4<CXover_PL>)->Name("PhaseLinearCrossover/4 bands");
BENCHMARK(Crossover4<CUtilityCrossover1>)->Name("UtilityCrossover");

}  // namespace
