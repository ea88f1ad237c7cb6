#include <chrono>
#include <random>
#include <vector>

#include <benchmark/benchmark.h>

#include "stereogen/feed/StGenState.h"

// The whole generator as the engine sets it up, fed as fast as it goes, at 48 kHz, with noise that is as loud and
// bright as heavily processed music. Percent of real time: 100 would be just fast enough. The argument is the number of
// worker threads.
namespace {

constexpr int kHop = 2560;
constexpr double kRate = 48000;

void WholeGenerator(benchmark::State& state) {
    StGenHandle handle;
    if (!StGen_CreateInstance(handle, {})) return state.SkipWithError("no generator");
    StGen_GetState(handle).EditSettings([&](StGenSettings& settings) {
        settings.set_up({.worker_threads = static_cast<int>(state.range(0))});
        settings.chain.pre_emphasis.mode = EmphasisSettings::k50us;
    });
    std::vector<std::complex<float>> input(kHop), output(8 * kHop);
    std::minstd_rand random;
    std::normal_distribution<float> noise;
    std::complex<float> low;
    for (std::complex<float>& frame : input) {
        const float centre = noise(random);
        const std::complex<float> white(centre + 0.5f * noise(random), centre + 0.5f * noise(random));
        low += 0.03f * (white - low);
        frame = 90000.0f * low + 4000.0f * white;
    }
    StGenBlock block{.inputCount = kHop, .inputRate = kRate, .input = input.data(), .output = output};
    for (int i = 0; i < 10; ++i) StGen_ProcessBlock(handle, block);

    const auto start = std::chrono::steady_clock::now();
    for (auto _ : state) StGen_ProcessBlock(handle, block);
    const std::chrono::duration<double> elapsed = std::chrono::steady_clock::now() - start;
    const double audio_seconds = static_cast<double>(state.iterations()) * kHop / kRate;
    state.counters["percent_of_real_time"] = 100 * elapsed.count() / audio_seconds;
}
BENCHMARK(WholeGenerator)->Arg(0)->Arg(1)->Arg(2)->Arg(4)->MeasureProcessCPUTime()->UseRealTime();

}  // namespace
