#include <atomic>
#include <ctime>

#include <benchmark/benchmark.h>

#include "nfcommonlib/net/TcpThrottle.h"
#include "nfcommonlib/net/packages/ThreadServer.h"
#include "platform/threads/Clock.h"

// Packages per second over loopback, from a queue and its send thread to the handler of the other end. "cpu_us" is what
// one package costs in processor time of both ends together; most of it is spent in the system.

namespace {

using namespace SimpleComm;

constexpr WireProtocol kPackages{"Packages", WireProtocol::Kind::Frames};

struct Counter {
    std::atomic<int64_t> packages{0};
};

class CCountingConnection : public CClientThread {
public:
    CCountingConnection(std::unique_ptr<CClient> client, Counter& counter)
        : CClientThread(std::move(client)), counter_(counter) {}
    ~CCountingConnection() override { Stop(); }

protected:
    bool HandlePackage(CPackage&) override {
        ++counter_.packages;
        return true;
    }

private:
    Counter& counter_;
};

class CSender : public CClientThread {
public:
    using CClientThread::CClientThread;
    ~CSender() override { Stop(); }

protected:
    bool HandlePackage(CPackage&) override { return true; }
};

void SendPackages(benchmark::State& state, uint32_t maxQueuedBytes) {
    Counter counter;
    CThreadServer<CCountingConnection, Counter> server(kPackages, counter);
    if (!server.Bind(0) || !server.Listen()) return state.SkipWithError("no port");
    CSimpleThread thread("PackageBenchmark::thread", &server);
    thread.Start();
    CSender sender("127.0.0.1", server.GetPort());
    if (!sender.StartSendThread() || !sender.StartSimpleThread()) return state.SkipWithError("no thread");

    const std::vector<uint8_t> payload(static_cast<size_t>(state.range(0)));
    const std::clock_t start = std::clock();
    int64_t sent = 0;
    for (auto _ : state) {
        CPackage package(61, payload);
        package.SetHandOver(true);
        sender.sendPackage(package);
        ++sent;
        while (sender.GetQueuedBytes() > maxQueuedBytes || sender.GetQueuedPackages() > 1000) platform::SleepMs(1);
    }
    while (counter.packages < sent) platform::SleepMs(1);
    const double cpuSeconds = static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
    state.counters["cpu_us"] = cpuSeconds * 1e6 / static_cast<double>(sent);
    state.SetItemsProcessed(sent);
    state.SetBytesProcessed(sent * state.range(0));
    thread.Stop();
}

void BM_Packages(benchmark::State& state) {
    SendPackages(state, 8 << 20);
}
BENCHMARK(BM_Packages)->Arg(16)->Arg(300)->Arg(4096)->Arg(65536)->Arg(1 << 20)->UseRealTime();

// Nobody signals the pacing event, so every piece waits its full time.
void BM_ThrottledPackages(benchmark::State& state) {
    platform::CEvent event;
    SetTcpThrottle(&event, 512, 2048, 1, true);
    SendPackages(state, 8 << 20);
    SetTcpThrottle(nullptr, 0x7FFFFFFF, 0, 1, false);
}
BENCHMARK(BM_ThrottledPackages)->Arg(300)->Arg(65536)->UseRealTime();

}  // namespace
