#include <benchmark/benchmark.h>

#include "nfcommonlib/threads/RWLock.h"
#include "nfcommonlib/threads/SimpleMutex.h"

namespace {

void Work(int steps) {
    for (int i = 0; i < steps; ++i) benchmark::DoNotOptimize(i);
}

// A short section between longer pieces of other work, alone and with other threads that want it too.
template <typename Lock>
void LockShortSection(benchmark::State& state) {
    static Lock lock("benchmark");
    static int counter = 0;
    for (auto _ : state) {
        lock.Lock("benchmark");
        benchmark::DoNotOptimize(++counter);
        Work(50);
        lock.Unlock();
        Work(500);
    }
}
BENCHMARK(LockShortSection<CSimpleMutex>)->Threads(1)->Threads(4)->UseRealTime();
BENCHMARK(LockShortSection<CSimpleCritSec>)->Threads(1)->Threads(4)->UseRealTime();

void ReadShared(benchmark::State& state) {
    static CRWLock lock("benchmark");
    for (auto _ : state) {
        const CGrabRWLock grab(lock, true);
    }
}
BENCHMARK(ReadShared)->Threads(1)->Threads(4)->UseRealTime();

}  // namespace
