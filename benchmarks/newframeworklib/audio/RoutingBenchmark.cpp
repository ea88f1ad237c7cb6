#include <array>
#include <memory>
#include <vector>

#include <benchmark/benchmark.h>

#include "newframeworklib/audio/NfAudioClient.h"
#include "newframeworklib/audio/NfAudioList.h"
#include "newframeworklib/tree/NfBuilder.h"

namespace {

struct CConsumer : CNfAudioClient {
    ~CConsumer() override { Disconnect(); }
    void OnAudio(const int32_t* const* buffers, int, int) override { benchmark::DoNotOptimize(buffers[1][0]); }
};

// What it costs a producer to hand over a stereo block of 256 frames, apart from what the clients do with it.
void DeliverStereoBlock(benchmark::State& state) {
    CNfBuilder builder;
    builder.usesVisualisation = false;
    CNfAudioSet* const set = builder.GetCurrentAudioList()->CreateAudioSet({});
    std::vector<std::unique_ptr<CConsumer>> clients(static_cast<size_t>(state.range(0)));
    for (auto& client : clients) {
        client = std::make_unique<CConsumer>();
        client->ConnectToAudioSet(set);
    }
    const std::array<int32_t, 256> samples{};
    const std::array<const int32_t*, 2> buffers{samples.data(), samples.data()};
    for (auto _ : state) set->ApplyDelay(buffers.data(), static_cast<int>(samples.size()));
    clients.clear();
}
BENCHMARK(DeliverStereoBlock)->Arg(0)->Arg(1)->Arg(8)->Arg(64);

}  // namespace
