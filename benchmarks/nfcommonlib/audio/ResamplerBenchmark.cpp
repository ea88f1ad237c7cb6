// Both resamplers beside two well-known ones, in channels x real time on one core. All get stereo blocks of 1024 at
// 48 kHz. Ours include their conversion from and to integers, the noise and the FIFO; the others take and give floats.

#include <cmath>
#include <vector>

#include <benchmark/benchmark.h>
#include <samplerate.h>
#include <soxr.h>

#include "nfcommonlib/audio/resamplers/FifoResampler.h"
#include "nfcommonlib/audio/resamplers/Resampler.h"

namespace {

constexpr int kChannels = 2;
constexpr int kBlock = 1024;
constexpr int kInputRate = 48000;
// A steered stream is never quite at its nominal ratio.
constexpr double kSteering = 1.0001;

void Report(benchmark::State& state) {
    const double seconds = static_cast<double>(state.iterations()) * kBlock / kInputRate;
    state.counters["channels x real time"] = benchmark::Counter(seconds * kChannels, benchmark::Counter::kIsRate);
}

struct IntegerAudio {
    std::vector<int32_t> in = std::vector<int32_t>(kBlock), out = std::vector<int32_t>(4 * kBlock);
    const int32_t* ins[kChannels] = {in.data(), in.data()};
    int32_t* outs[kChannels] = {out.data(), out.data()};

    IntegerAudio() {
        for (int i = 0; i < kBlock; ++i) in[i] = static_cast<int32_t>(8000000 * std::sin(i * 0.1));
    }
};

void BM_Resampler(benchmark::State& state, int outputRate, int quality, bool steered) {
    IntegerAudio audio;
    CResamplerSettings settings;
    settings.inputRate = kInputRate;
    settings.outputRate = outputRate;
    settings.quality = quality;
    settings.blockSize = kBlock;
    CResampler resampler;
    resampler.Configure(settings);
    if (steered) resampler.SetFactor(kSteering * outputRate / kInputRate);
    for (auto _ : state) {
        resampler.Put(audio.ins, kBlock);
        resampler.Get(audio.outs, resampler.GetBufferedSamples());
    }
    Report(state);
}

void BM_FifoResampler(benchmark::State& state, int outputRate, int quality) {
    IntegerAudio audio;
    CFifoResamplerSettings settings;
    settings.inputRate = kInputRate;
    settings.outputRate = outputRate;
    settings.quality = quality;
    settings.blockSize = kBlock;
    CFifoResampler resampler;
    resampler.Init(settings);
    double due = 0;
    for (auto _ : state) {
        resampler.PutSamples(audio.ins, kBlock);
        due += static_cast<double>(kBlock) * outputRate / kInputRate;
        resampler.GetSamples(audio.outs, static_cast<int>(due));
        due -= static_cast<int>(due);
    }
    Report(state);
}

struct FloatAudio {
    std::vector<float> in = std::vector<float>(kBlock * kChannels), out = std::vector<float>(4 * kBlock * kChannels);

    FloatAudio() {
        for (int i = 0; i < kBlock * kChannels; ++i) in[i] = static_cast<float>(std::sin(i / kChannels * 0.1));
    }
};

void BM_Soxr(benchmark::State& state, int outputRate, unsigned long recipe, bool steered) {
    FloatAudio audio;
    const soxr_io_spec_t io = soxr_io_spec(SOXR_FLOAT32_I, SOXR_FLOAT32_I);
    const soxr_quality_spec_t quality = soxr_quality_spec(recipe, steered ? SOXR_VR : 0);
    const soxr_runtime_spec_t runtime = soxr_runtime_spec(1);
    const double inputPerOutput = static_cast<double>(kInputRate) / outputRate;
    soxr_t resampler = soxr_create(steered ? 2.0 : kInputRate, steered ? 1.0 : outputRate, kChannels, nullptr, &io,
                                   &quality, &runtime);
    if (steered) soxr_set_io_ratio(resampler, inputPerOutput / kSteering, 0);
    for (auto _ : state) {
        size_t used = 0, made = 0;
        soxr_process(resampler, audio.in.data(), kBlock, &used, audio.out.data(), 4 * kBlock, &made);
        benchmark::DoNotOptimize(made);
    }
    soxr_delete(resampler);
    Report(state);
}

void BM_Samplerate(benchmark::State& state, int outputRate, int converter) {
    FloatAudio audio;
    SRC_STATE* resampler = src_new(converter, kChannels, nullptr);
    SRC_DATA data{};
    data.data_in = audio.in.data();
    data.data_out = audio.out.data();
    data.input_frames = kBlock;
    data.output_frames = 4 * kBlock;
    data.src_ratio = kSteering * outputRate / kInputRate;
    for (auto _ : state) {
        src_process(resampler, &data);
        benchmark::DoNotOptimize(data.output_frames_gen);
    }
    src_delete(resampler);
    Report(state);
}

}  // namespace

// Stop band near or beyond -140 dB, fixed ratio.
BENCHMARK_CAPTURE(BM_Resampler, fixed_44100_q10, 44100, 10, false);
BENCHMARK_CAPTURE(BM_Soxr, fixed_44100_HQ_125dB, 44100, SOXR_HQ, false);
BENCHMARK_CAPTURE(BM_Soxr, fixed_44100_VHQ_175dB, 44100, SOXR_VHQ, false);
// The same, steered.
BENCHMARK_CAPTURE(BM_Resampler, steered_44100_q10, 44100, 10, true);
BENCHMARK_CAPTURE(BM_Soxr, steered_44100_HQ, 44100, SOXR_HQ, true);
BENCHMARK_CAPTURE(BM_Samplerate, steered_44100_best_144dB, 44100, SRC_SINC_BEST_QUALITY);
BENCHMARK_CAPTURE(BM_Samplerate, steered_44100_medium_121dB, 44100, SRC_SINC_MEDIUM_QUALITY);
// Stop band near -95 dB.
BENCHMARK_CAPTURE(BM_FifoResampler, steered_48000_q0, 48000, 0);
BENCHMARK_CAPTURE(BM_FifoResampler, steered_48000_q2, 48000, 2);
BENCHMARK_CAPTURE(BM_Soxr, steered_48000_LQ_96dB, 48000, SOXR_LQ, true);
BENCHMARK_CAPTURE(BM_Samplerate, steered_48000_fastest_97dB, 48000, SRC_SINC_FASTEST);
BENCHMARK_CAPTURE(BM_Soxr, fixed_44100_LQ_96dB, 44100, SOXR_LQ, false);
BENCHMARK_CAPTURE(BM_Soxr, fixed_44100_MQ_96dB, 44100, SOXR_MQ, false);
BENCHMARK_CAPTURE(BM_Resampler, fixed_44100_q0, 44100, 0, false);
