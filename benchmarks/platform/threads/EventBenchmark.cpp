#include <algorithm>
#include <atomic>
#include <vector>

#include <benchmark/benchmark.h>

#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"

namespace {

using platform::CEvent;

void SetAndTake(benchmark::State& state) {
    CEvent event;
    for (auto _ : state) {
        event.Set();
        benchmark::DoNotOptimize(event.Wait(0));
    }
}
BENCHMARK(SetAndTake);

// Time from Set to the moment at which the waiting thread goes on, and its worst cases. The pause lets the waiter fall
// asleep, as between two audio blocks. The argument is the waiter's priority level.
void WakeUpLatency(benchmark::State& state) {
    CEvent request;
    CEvent answer;
    std::atomic<bool> running{true};
    std::atomic<int64_t> wokeNs{0};
    platform::CThread waiter;
    const bool started = waiter.Start("waiter", [&] {
        platform::SetThreadPriority(platform::CurrentThreadId(), static_cast<int>(state.range(0)));
        while (request.Wait() && running) {
            wokeNs = platform::MonotonicNs();
            answer.Set();
        }
    });
    if (!started) return state.SkipWithError("no thread");
    std::vector<double> latenciesUs;
    for (auto _ : state) {
        platform::SleepMs(1);
        const int64_t setNs = platform::MonotonicNs();
        request.Set();
        answer.Wait();
        latenciesUs.push_back(static_cast<double>(wokeNs - setNs) * 1e-3);
        state.SetIterationTime(latenciesUs.back() * 1e-6);
    }
    running = false;
    request.Set();
    waiter.Join();
    std::sort(latenciesUs.begin(), latenciesUs.end());
    state.counters["median_us"] = latenciesUs[latenciesUs.size() / 2];
    state.counters["p99_us"] = latenciesUs[latenciesUs.size() * 99 / 100];
    state.counters["max_us"] = latenciesUs.back();
}
BENCHMARK(WakeUpLatency)->Arg(0)->Arg(15)->Iterations(3000)->UseManualTime();

}  // namespace
