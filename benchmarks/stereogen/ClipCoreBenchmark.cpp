#include <cmath>
#include <memory>
#include <random>
#include <stdexcept>
#include <vector>

#include <benchmark/benchmark.h>

#include "stereogen/base/buffers/ScratchPool.h"
#include "stereogen/base/windows/WindowMasks.h"
#include "stereogen/clip/engine/masks/ReferenceLimiter.h"
#include "stereogen/idle/clip/ChannelClipper.h"

// Each step of one clip engine on a block of 4096 samples: loud bass under noise, peaks 6 dB over the ceiling. A block
// is due every 53 ms.
namespace {

constexpr int kSize = 4096;

struct LoudBlock {
    LoudBlock() {
        record.window_masks = &windows;
        record.pool = &pool;
        if (!record.configure(12, kSize, kSize / 2, 1, 38400, false)) throw std::length_error("block too long");
        std::minstd_rand random;
        std::normal_distribution<float> noise(0, 9000);
        for (int i = 0; i < kSize; ++i) input[i] = (36000 * std::sin(0.01f * i) + noise(random)) * windows.window[i];
        core.begin_block({.record = record, .memory = *memory});
        clipper.process_block(input.data(), input.data(), output.data(), true);
    }

    float* Fresh() { return std::copy(input.begin(), input.end(), core.passes.pass_buffer(0)) - kSize; }

    ScratchPool pool;
    WindowMasks windows{WindowMasks::Kind::full, kSize};
    ChainBlockRecord record;
    std::unique_ptr<ClipCoreMemory> memory = std::make_unique<ClipCoreMemory>();
    ClipCore core;
    ChannelClipper clipper{core};
    ReferenceLimiter limiter;
    std::vector<float> input = std::vector<float>(kSize), output = std::vector<float>(kSize + 2);
};

void ClipEngine(benchmark::State& state, void (*step)(LoudBlock&)) {
    LoudBlock block;
    for (auto _ : state) step(block);
}

void Transform(LoudBlock& b) {
    b.core.format().forward(b.input.data(), b.output.data());
}
void Analysis(LoudBlock& b) {
    b.core.analyse_block(b.input.data(), b.input.data());
}
void FourBands(LoudBlock& b) {
    b.Fresh();
    b.clipper.multiband_clip(true);
}
void PreClip(LoudBlock& b) {
    float* const block = b.Fresh();
    b.core.preclip.split(block, 0);
    b.core.preclip.preclip_frames(block);
}
void Cleanup(LoudBlock& b) {
    b.core.clipper.clamp(b.Fresh(), b.core.ceiling(), kClipFullScale);
    benchmark::DoNotOptimize(b.core.passes.pass_cleanup(1, 0, {.passes = 8}, false));
}
void Passes(LoudBlock& b) {
    b.Fresh();
    benchmark::DoNotOptimize(b.clipper.run_passes({{.passes = 8}, true}));
}
void WholeBlock(LoudBlock& b) {
    b.clipper.process_block(b.input.data(), b.input.data(), b.output.data(), true);
}
void ForComposite(LoudBlock& b) {
    b.core.settings.stop_before_passes = true;
    WholeBlock(b);
}
void ReferenceLimit(LoudBlock& b) {
    b.limiter.spectral_limit_long(b.core.format(), b.Fresh(), b.output.data(), {});
}

BENCHMARK_CAPTURE(ClipEngine, one_transform, Transform);
BENCHMARK_CAPTURE(ClipEngine, analysis, Analysis);
BENCHMARK_CAPTURE(ClipEngine, four_bands, FourBands);
BENCHMARK_CAPTURE(ClipEngine, preclip, PreClip);
BENCHMARK_CAPTURE(ClipEngine, one_cleanup, Cleanup);
BENCHMARK_CAPTURE(ClipEngine, nine_passes, Passes);
BENCHMARK_CAPTURE(ClipEngine, whole_block, WholeBlock);
BENCHMARK_CAPTURE(ClipEngine, before_composite, ForComposite);
BENCHMARK_CAPTURE(ClipEngine, reference_limit, ReferenceLimit);

}  // namespace
