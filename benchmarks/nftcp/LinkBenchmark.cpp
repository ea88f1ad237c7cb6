#include <list>
#include <semaphore>

#include <benchmark/benchmark.h>

#include "newframeworklib/tree/NfBuilder.h"
#include "newframeworklib/tree/NfParameterTable.h"
#include "nftcp/client/NfTcpClient.h"
#include "nftcp/server/NfTcpServer.h"

namespace {

constexpr NfChoiceRow kChoices[] = {{"Off", 0}, {"Slow Release|Slow", 1}, {"Fast Release|Fast", 2}};
constexpr NfRow kRows[] = {
    NfGroup("band", "Multiband Compressor|Multiband|MB"),
    {.key = "threshold{i}", .title = "Band {n} Threshold: %.1f dB|Thr {n}: %.1f dB|Thr: %.0f", .repeat = true},
    {.key = "mode{i}", .title = "Band {n} Mode|Mode", .control = nfmultistring, .repeat = true, .choices = kChoices},
};

// A tree of 5000 parameters, served without the pauses of the handshake.
struct Engine {
    Engine() {
        tree.usesVisualisation = false;
        CNfTableDeclarer(tree, nullptr).Repeat(2500).Declare(kRows);
        tree.Finalize();
        CNfTcpServerInitStruct settings;
        settings.objectMgr = &tree;
        settings.basePort = settings.maxConnections = 0;
        settings.handshakeSettleMs = 0;
        if (!server.Init(settings)) std::abort();
    }

    CNfBuilder tree;
    CNfTcpServer server;
};

// Counts its logins and the changes that reach it.
struct Client : CNfTcpClient_callback, CNfObjectClient {
    Client() {
        tree.SetCallback(this);
        tree.RegisterClient(this);
    }
    ~Client() override { tree.Close(); }

    void LogIn(const Engine& engine) {
        tree.Connect({.port = engine.server.GetPort(), .forcedBandwidth = 1000000});
        events.acquire();
    }
    void OnConnected(CNfTcpClient&) override { events.release(); }
    void NfParameterCallback(CNfParameterCallback*, CNfParameter*, int kind, void*) override {
        if (kind == NfKind::ClientChanged) events.release();
    }

    std::counting_semaphore<> events{0};
    CNfTcpClient tree;
};

// Login, and the snapshot written, compressed, sent and rebuilt.
void Snapshot(benchmark::State& state) {
    const Engine engine;
    for (auto _ : state) {
        auto client = std::make_unique<Client>();
        client->LogIn(engine);
        state.PauseTiming();
        client.reset();
        state.ResumeTiming();
    }
}
BENCHMARK(Snapshot)->Unit(benchmark::kMillisecond)->MeasureProcessCPUTime()->UseRealTime()->Iterations(20);

// From an operator's change in one client until all others have it. Arguments: clients, and the ms between changes.
void ChangeReachesOthers(benchmark::State& state) {
    const Engine engine;
    std::list<Client> clients(static_cast<size_t>(state.range(0)));
    for (Client& client : clients) client.LogIn(engine);
    int value = 0;
    for (auto _ : state) {
        state.PauseTiming();
        platform::SleepMs(static_cast<uint32_t>(state.range(1)));
        state.ResumeTiming();
        clients.front().tree.GetParameter(0)->SetRaw(++value % 100, NF_CLIENT);
        for (Client& client : clients) client.events.acquire();
    }
}
BENCHMARK(ChangeReachesOthers)
    ->Unit(benchmark::kMillisecond)
    ->UseRealTime()
    ->Iterations(30)
    ->Args({2, 100})
    ->Args({2, 0})
    ->Args({64, 100});

}  // namespace
