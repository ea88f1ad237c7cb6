#include <cmath>
#include <vector>

#include <benchmark/benchmark.h>

#include "stereogen/base/ChainBlockRecord.h"
#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/encoder/StereoEncoder.h"
#include "stereogen/rds/RdsGenerator.h"
#include "stereogen/rds/RdsInterface.h"

// One block of the generator: 16384 samples at 153.6 kHz, of which 8192 are new. There is one every 53.3 ms. The
// clippers compose and demodulate a block some twenty times.
namespace {

constexpr int kSize = 16384, kFactor = 4;

class Block : public benchmark::Fixture {
public:
    Block() : masks(WindowMasks::Kind::small, kSize), x(kSize), y(kSize) {
        record.window_masks = &masks;
        record.pool = &pool;
        if (!record.configure(14, kSize, kSize / 2, 1, 153600, false)) return;
        StGen_SetModulatorRate(rds, record.sample_rate);
        StGen_SetRdsOutputEnabled(rds, true);
        maker.settings.rds_enabled = true;
        maker.settings.pilot_level = 9;
        maker.settings.rds_level = 4;
        maker.PrepareBlock(record, rds);
        encoder.settings = maker.settings;
        encoder.CopyBlockTables(record, maker);
        for (int i = 0; i < kSize; ++i) x[i] = y[i] = 8192 * std::sin(0.04f * static_cast<float>(i));
    }

protected:
    void ComposeAndDemodulate(benchmark::State& state, bool quadrature) {
        for (auto _ : state) {
            encoder.ComposeMpx(3, x.data(), y.data(), kSize / kFactor, kFactor, quadrature);
            encoder.DemodulateMpx(3, x.data(), y.data(), kSize / kFactor, kFactor, quadrature, 0.5f, false);
            for (int i = 0; i < kSize; ++i) x[i] *= 0.5f;  // unfiltered the level grows from pass to pass
        }
    }

    ScratchPool pool;
    WindowMasks masks;
    ChainBlockRecord record;
    RdsGenerator rds;
    StereoEncoder maker, encoder;
    std::vector<float> x, y;
};

BENCHMARK_F(Block, PrepareAndCopy)(benchmark::State& state) {
    for (auto _ : state) {
        maker.PrepareBlock(record, rds);
        encoder.CopyBlockTables(record, maker);
    }
}

BENCHMARK_F(Block, ComposeAndDemodulate)(benchmark::State& state) {
    ComposeAndDemodulate(state, false);
}
BENCHMARK_F(Block, ComposeAndDemodulateWithQuadrature)(benchmark::State& state) {
    ComposeAndDemodulate(state, true);
}

}  // namespace
