#include <vector>

#include <benchmark/benchmark.h>

#include "corvexlib/Corvex_Trevo.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

// A block of 1024 frames with all the work of the generator; it lasts 21.3 ms.
void BM_TrevoBlock(benchmark::State& state) {
    CCorvex_Trevo generator;
    if (!generator.Setup({.sampleRate = 48000, .workerThreads = 0})) return state.SkipWithError("no generator");
    std::vector<int32_t> left(1024, 1000000), right(1024, -1000000), out(4096), pilot(4096);
    const int32_t* const programme[] = {left.data(), right.data()};
    int32_t* const composite[] = {out.data(), pilot.data()};
    for (auto _ : state) benchmark::DoNotOptimize(generator.ProcessBlock(nullptr, programme, composite, 1024));
}
BENCHMARK(BM_TrevoBlock)->Unit(benchmark::kMicrosecond);

// What happens four times a second.
void BM_RdsStatus(benchmark::State& state) {
    CNfBuilder builder;
    CCorvex_Trevo_RDS parameters;
    parameters.Setup({.builder = &builder, .externalInputs = true});
    builder.usesVisualisation = false;
    builder.Finalize();
    RdsGenerator rds;
    const UecpLinkState link;
    CRdsStatus status(parameters.GetParameters(), nullptr, 0);
    for (auto _ : state) status.Update(rds, link, 4, 0);
    builder.Stop();
}
BENCHMARK(BM_RdsStatus)->Unit(benchmark::kMicrosecond);

}  // namespace
