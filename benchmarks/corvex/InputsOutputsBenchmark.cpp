#include <array>
#include <cmath>
#include <numbers>
#include <vector>

#include <benchmark/benchmark.h>

#include "corvex/CorvexAudioSets.h"
#include "corvex/composite/ScaPassThrough.h"
#include "corvex/input/CorvexInput.h"
#include "corvex/input/MpxInput.h"
#include "newframeworklib/tree/NfBuilder.h"
#include "nfaudioout/monitor/NfAudioOut.h"

namespace {

constexpr int kRate = 48000, kFrames = 240, kSamples = 4 * kFrames;

// All that the audio thread does around the processing.
struct Surroundings {
    explicit Surroundings(int playingMonitors) {
        tree.usesVisualisation = false;
        sets.Create(tree, kRate, false);
        input.Declare(tree, kRate, false);
        for (CMpxInput& mpx : mpxInputs) mpx.Declare(tree, kRate);
        sca.Declare(tree, 4 * kRate);
        for (int core = 0; CNfAudioOut & monitor : monitors) {
            tree.SetContext({.instance = 0, .core = ++core});
            CVoDivAudioInitStruct config;
            config.tree = &tree;
            config.fifoAcrossThreads = true;
            monitor.Init(config);
        }
        tree.Finalize();
        for (int i = 0; i < std::ssize(monitors); ++i) monitors[i].SetConnected(i < playingMonitors);
    }
    ~Surroundings() {
        tree.Stop();
        for (CNfAudioOut& monitor : monitors) monitor.Shutdown();
        tree.Destroy();
    }

    void Process(const int32_t* signal, const int32_t* mpxSignal) {
        const int32_t* const stereo[] = {signal, signal};
        for (int i = 0; i < 2; ++i) {
            mpxInputs[i].ProcessBlock({.device = mpxSignal}, rows[2 + i], kFrames);
            sets.PushMpxInput(i, rows[2 + i], kFrames);
        }
        input.Select({stereo}, rows.Get(), kFrames);
        input.InputStage(rows.Get(), kFrames, true);
        sets.PushInput(rows.Get(), kFrames);
        sca.Process(rows.Get() + 2, rows[4], kSamples);
        sets.PushOutputs(rows.Get(), signal, kFrames);
        for (CNfAudioOut& monitor : monitors) monitor.GetBlock(rows.Get(), 2, kFrames);
    }

    CNfBuilder tree;
    CCorvexAudioSets sets;
    CCorvexInput input;
    std::array<CMpxInput, 2> mpxInputs{CMpxInput(0), CMpxInput(1)};
    CScaPassThrough sca;
    std::array<CNfAudioOut, 3> monitors;
    CChannelRows rows{5, kSamples};
};

}  // namespace

// Arguments: monitor outputs that play the decoded composite; whether the composite inputs have a signal.
static void InputsAndOutputs(benchmark::State& state) {
    std::vector<int32_t> composite(kSamples), silence(kSamples);
    for (int i = 0; i < kSamples; ++i) {
        const double angle = 2 * std::numbers::pi * 1000 * i / (4 * kRate);
        composite[i] = static_cast<int32_t>(3e6 * std::sin(angle) + 7e5 * std::sin(19 * angle));
    }
    Surroundings engine(static_cast<int>(state.range(0)));
    for (auto _ : state) engine.Process(composite.data(), (state.range(1) != 0 ? composite : silence).data());
    const double seconds = static_cast<double>(state.iterations()) * kFrames / kRate;
    state.counters["timesRealTime"] = benchmark::Counter(seconds, benchmark::Counter::kIsRate);
}
BENCHMARK(InputsAndOutputs)->Args({0, 0})->Args({1, 0})->Args({3, 0})->Args({0, 1});
