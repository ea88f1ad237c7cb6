// The level stages, crossover, clippers and small blocks, on stereo noise that keeps every stage at work.

#include <random>
#include <vector>

#include "RealTime.h"
#include "glisseo/crossovers/MultibandMixer.h"
#include "glisseo/crossovers/XoverLowLatency.h"
#include "glisseo/detectors/GetPeak.h"
#include "glisseo/detectors/Gsad.h"
#include "glisseo/detectors/SimpleStereoDetector.h"
#include "glisseo/dynamics/BassClipper.h"
#include "glisseo/dynamics/NewAgc.h"
#include "glisseo/dynamics/NewNatl.h"
#include "glisseo/dynamics/Noisegate.h"
#include "glisseo/dynamics/SoftClipper.h"
#include "glisseo/dynamics/VantorWidener.h"
#include "glisseo/dynamics/WidebandComp.h"
#include "glisseo/mixing/DownMixSurround2.h"
#include "glisseo/mixing/SeamlessMixer.h"
#include "glisseo/noise/NoiseMaker.h"

namespace {

constexpr int kRate = 48000;
constexpr int kBands = 4;

struct Audio {
    Audio() {
        std::minstd_rand random;
        std::uniform_int_distribution<int32_t> distribution(-6000000, 6000000);
        for (std::vector<int32_t>& row : source)
            for (int32_t& sample : row) sample = distribution(random);
    }

    std::vector<std::vector<int32_t>> source = std::vector(16, std::vector<int32_t>(kBlock));
    std::vector<std::vector<int32_t>> rows = source;
    std::vector<int32_t*> pointers = [this] {
        std::vector<int32_t*> all;
        for (std::vector<int32_t>& row : rows) all.push_back(row.data());
        return all;
    }();
    int32_t* const* stereo = pointers.data();
    int32_t* const* sideChain = pointers.data() + 2;
};

template <class Process>
void Run(benchmark::State& state, Process process) {
    Audio audio;
    for (auto _ : state) {
        for (size_t row = 0; row < 5; ++row)
            std::copy(audio.source[row].begin(), audio.source[row].end(), audio.rows[row].begin());
        process(audio);
        benchmark::ClobberMemory();
    }
    CountChannels(state, 2);
}

void CopyOnly(benchmark::State& state) {
    Run(state, [](Audio&) {});
}

void Agc(benchmark::State& state) {
    CAgc agc;
    agc.attack = 600;
    agc.release = 1600;
    agc.threshold = 1000000;
    agc.SetRatio(3);
    Run(state, [&](Audio& a) { agc.Process(a.stereo, a.stereo, a.sideChain, 2, kBlock); });
}

void NewAgc(benchmark::State& state) {
    CNewAgc agc;
    Run(state, [&](Audio& a) { agc.Process(a.stereo, a.stereo, a.sideChain, 2, kBlock); });
}

void WidebandComp(benchmark::State& state) {
    CWidebandComp comp;
    comp.Init(2, kBlock);
    comp.SetSamples24(true);
    comp.SetLevelScale(128);
    comp.ApplySettings({.sidechainDelay = 5, .enable = 1});
    Run(state, [&](Audio& a) { comp.Process(a.stereo, a.sideChain, kBlock, 2, 2, 8000000, 0); });
}

void Noisegate(benchmark::State& state) {
    CNoisegate gates[2];
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) gates[c].Process(a.stereo + c, 1, a.stereo[c], 1024, kBlock);
    });
}

void NewNatl(benchmark::State& state, int32_t threshold) {
    CNewNatl limiters[2];
    for (CNewNatl& limiter : limiters) {
        limiter.ConfigureForLookahead(96, CNewNatl::LookaheadTable(96, false));
        limiter.SetReleaseShifts(6, 8);
        limiter.SetThreshold(threshold);
    }
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) limiters[c].Process(a.stereo[c], a.stereo[c], kBlock);
    });
}

void BassClipper(benchmark::State& state) {
    CBassClipper clippers[2] = {CBassClipper(kBlock), CBassClipper(kBlock)};
    for (CBassClipper& clipper : clippers) clipper.SetMode(kRate, 3000000, 1);
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c)
            clippers[c].Process(a.stereo[c], a.sideChain[c], a.stereo[c], a.sideChain[c], kBlock);
    });
}

void SoftClipper(benchmark::State& state) {
    CSoftClipper clipper;
    clipper.SetLevel(4000000);
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) clipper.Process(a.stereo[c], kBlock);
    });
}

void XoverLowLatency(benchmark::State& state) {
    CXover_LowLatency crossovers[2];
    for (CXover_LowLatency& crossover : crossovers) {
        crossover.Init(kBlock);
        crossover.SetBands(kBands, kRate);
    }
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) crossovers[c].ProcessInt(a.stereo[c], a.pointers.data() + 5, kBlock);
    });
}

void MultibandMixer(benchmark::State& state) {
    CMultibandMixer mixer;
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) mixer.Mix(a.pointers.data() + 5, a.stereo[c], 0, kBands, kBlock);
    });
}

void VantorWidener(benchmark::State& state) {
    CVantorWidener widener;
    widener.Init(kRate, true);
    Run(state, [&](Audio& a) { widener.Process(a.stereo, kBlock); });
}

void Delay(benchmark::State& state) {
    CDelay delay;
    delay.SetSizeAndDelay(183, 2);
    Run(state, [&](Audio& a) { delay.ProcessInPlace(a.stereo, kBlock); });
}

void SeamlessMixer(benchmark::State& state) {
    CSeamlessMixer mixer;
    Run(state, [&](Audio& a) {
        mixer.SetTarget(mixer.GetGain() == 0 ? CSeamlessMixer::kUnity : 0);  // fading all the time
        mixer.Process(a.stereo, a.sideChain, kBlock, 2);
    });
}

void DownMixSurround2(benchmark::State& state) {
    CDownMixSurround2 mixer;
    mixer.SetSampleWidth(24);
    Run(state, [&](Audio& a) {
        mixer.LtRt({a.stereo[0], a.stereo[1], a.sideChain[0], a.sideChain[1], a.sideChain[2]}, kBlock);
    });
}

void NoiseMaker(benchmark::State& state) {
    CNoiseMaker noise;
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) noise.AddNoiseInPlace(a.stereo[c], 1, kBlock);
    });
}

void PinkNoise(benchmark::State& state) {
    PinkNoiseGenerator noise;
    noise.Init(10);
    Run(state, [&](Audio&) {
        for (int i = 0; i < 2 * kBlock; ++i) benchmark::DoNotOptimize(noise.Next());
    });
}

void GetPeak(benchmark::State& state) {
    CGetPeak meters[2];
    Run(state, [&](Audio& a) {
        for (int c = 0; c < 2; ++c) meters[c].Measure(a.stereo[c], kBlock);
    });
}

void RmsDetector(benchmark::State& state) {
    CRmsDetector detector;
    Run(state, [&](Audio& a) { detector.ProcessStereo(a.stereo[0], a.stereo[1], kBlock); });
}

void SimpleStereoDetector(benchmark::State& state) {
    CSimpleStereoDetector detector;
    detector.Init(true, kRate, 2048);
    Run(state, [&](Audio& a) { detector.Process(a.stereo[0], a.stereo[1], kBlock); });
}

void Gsad(benchmark::State& state) {
    CGSAD detector;
    detector.Init({});
    Run(state, [&](Audio& a) { detector.Process(a.stereo, kBlock); });
}

}  // namespace

BENCHMARK(CopyOnly);
BENCHMARK(Agc);
BENCHMARK(NewAgc);
BENCHMARK(WidebandComp);
BENCHMARK(Noisegate);
BENCHMARK_CAPTURE(NewNatl, limiting, 2000000);
BENCHMARK_CAPTURE(NewNatl, idle, 8000000);
BENCHMARK(BassClipper);
BENCHMARK(SoftClipper);
BENCHMARK(XoverLowLatency);
BENCHMARK(MultibandMixer);
BENCHMARK(VantorWidener);
BENCHMARK(Delay);
BENCHMARK(SeamlessMixer);
BENCHMARK(DownMixSurround2);
BENCHMARK(NoiseMaker);
BENCHMARK(PinkNoise);
BENCHMARK(GetPeak);
BENCHMARK(RmsDetector);
BENCHMARK(SimpleStereoDetector);
BENCHMARK(Gsad);
