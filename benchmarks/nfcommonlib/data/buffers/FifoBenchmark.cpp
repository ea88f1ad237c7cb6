#include <memory>
#include <numeric>
#include <vector>

#include <benchmark/benchmark.h>

#include "nfcommonlib/audio/DitheredVolumeControl.h"
#include "nfcommonlib/data/buffers/MultiFifo.h"
#include "nfcommonlib/idle/data/SharedFifo.h"
#include "platform/threads/Clock.h"

namespace {

constexpr const char* kStreamName = "FifoBenchmark";
constexpr uint32_t kStreamWords = 1u << 28;  // 1 GiB
constexpr size_t kPieceWords = 4096;

constexpr int64_t kPartnerWaitUs = 2000000;

// A counted stream through a shared FIFO between two processes. Start the program twice at the same time, once with
// --benchmark_filter=StreamOut and once with --benchmark_filter=StreamIn; alone they give up.
void StreamOut(benchmark::State& state) {
    const std::unique_ptr<CFifo> shared = CSharedFifo::Create(kStreamName, 1 << 20);
    CFifo& fifo = *shared;
    fifo.SetFrameBytes(4);
    std::vector<uint32_t> words(kPieceWords);
    const int64_t giveUpUs = platform::MonotonicUs() + kPartnerWaitUs;
    fifo.Put(words.data(), 4);
    while (fifo.GetUsed() > 0 && platform::MonotonicUs() < giveUpUs) platform::SleepMs(1);
    if (fifo.GetUsed() > 0) return state.SkipWithError("nobody reads");
    for (auto _ : state) {
        for (uint32_t sent = 0; sent < kStreamWords;) {
            std::iota(words.begin(), words.end(), sent);
            sent += static_cast<uint32_t>(fifo.Put(words.data(), kPieceWords * 4)) / 4;
        }
    }
    while (fifo.GetUsed() > 0) platform::SleepMs(1);
}

void StreamIn(benchmark::State& state) {
    std::unique_ptr<CFifo> fifo;
    const int64_t giveUpUs = platform::MonotonicUs() + kPartnerWaitUs;
    while (!fifo || fifo->GetSize() == 0) {
        if (platform::MonotonicUs() > giveUpUs) return state.SkipWithError("nobody writes");
        platform::SleepMs(10);
        fifo = CSharedFifo::Open(kStreamName);
    }
    while (fifo->Get(nullptr, 4) == 0) platform::SleepMs(1);  // tells the writer to begin
    std::vector<uint32_t> words(kPieceWords);
    uint32_t received = 0, gaps = 0;
    for (auto _ : state) {
        while (received < kStreamWords) {
            const int n = fifo->Get(words.data(), kPieceWords * 4) / 4;
            for (int i = 0; i < n; i++) gaps += words[static_cast<size_t>(i)] != received++;
        }
    }
    state.SetBytesProcessed(int64_t{received} * 4);
    state.counters["gaps"] = gaps;
}

// One block of 2 x 512 samples in and out, as every audio path does it.
void MultiFifoBlock(benchmark::State& state) {
    constexpr int kFrames = 512;
    const int channels = static_cast<int>(state.range(0));
    CMultiFifo fifo;
    fifo.Create(channels, 4096 * 4, "benchmark");
    std::vector<std::vector<int32_t>> samples(static_cast<size_t>(channels), std::vector<int32_t>(kFrames));
    std::vector<int32_t*> pointers;
    for (auto& channel : samples) pointers.push_back(channel.data());
    for (auto _ : state) {
        fifo.PutSamples(pointers.data(), kFrames * 4, false);
        fifo.GetSamples(pointers.data(), kFrames * 4, false);
    }
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations()) * kFrames * channels);
}

void SteadyGain(benchmark::State& state) {
    constexpr int kFrames = 512;
    std::vector<int32_t> left(kFrames, 1000000), right = left;
    int32_t* channels[] = {left.data(), right.data()};
    CDitheredVolumeControl control;
    control.SetGainDb(-0.1f);
    for (auto _ : state) control.Process(channels, 2, kFrames);
    state.SetItemsProcessed(static_cast<int64_t>(state.iterations()) * kFrames * 2);
}

}  // namespace

BENCHMARK(StreamOut)->Iterations(1)->UseRealTime();
BENCHMARK(StreamIn)->Iterations(1)->UseRealTime();
BENCHMARK(MultiFifoBlock)->Arg(1)->Arg(2)->Arg(8);
BENCHMARK(SteadyGain);
