#include <benchmark/benchmark.h>

#include "stereogen/rds/RdsEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

namespace {

// One second of composite: carriers, data and the groups in it. 44100.5 Hz has no table of carriers.
void BM_RdsSecondOfComposite(benchmark::State& state) {
    const double rate = static_cast<double>(state.range(0)) / 10;
    RdsGenerator rds;
    StGen_SetPsText(rds, "CORVEX", true);
    StGen_SetRtText(rds, "A message that is long enough for some groups", true);
    StGen_SetModulatorRate(rds, rate);
    StGen_SetRdsOutputEnabled(rds, true);
    for (auto _ : state) {
        float sum = 0;
        for (int i = 0; i < static_cast<int>(rate); ++i) {
            const RdsSample sample = rds.NextSample();
            sum += sample.pilot + sample.carrier * sample.baseband;
        }
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(BM_RdsSecondOfComposite)->Arg(1'536'000)->Arg(1'920'000)->Arg(441'005)->Unit(benchmark::kMicrosecond);

void BM_RdsGroup(benchmark::State& state) {
    RdsGenerator rds;
    StGen_SetPsText(rds, "CORVEX", true);
    StGen_SetRtText(rds, "A message that is long enough for some groups", true);
    StGen_SetEonEnabled(rds, true);
    RdsGroup group;
    for (auto _ : state) benchmark::DoNotOptimize(rds.encoder->NextGroup(group));
}
BENCHMARK(BM_RdsGroup);

}  // namespace
