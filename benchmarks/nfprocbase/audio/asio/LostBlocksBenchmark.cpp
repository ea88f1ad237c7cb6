// Blocks that a device of 64 frames at 48 kHz loses on a machine whose processors are all busy, against the late
// wake-ups of threads that do nothing but wait for the same times. Every iteration is a second:
//   nfprocbase_benchmarks --benchmark_filter=LostBlocks --benchmark_min_time=600
#include <atomic>
#include <memory>
#include <vector>

#include <benchmark/benchmark.h>

#include "nfprocbase/audio/asio/MultiASIO.h"
#include "platform/sound/SimulatedSound.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Thread.h"

namespace {

constexpr int kFrames = 64;
constexpr int kRate = 48000;
constexpr int kBusyThreads = 8;

class CSmallBlocks : public platform::ISimulatedSoundSetup {
public:
    platform::SimulatedSoundSettings ReadSettings() override {
        return {.sampleRate = kRate, .bufferFrames = kFrames, .inputCount = 2, .outputCount = 2};
    }
    std::unique_ptr<platform::ISimulatedSoundSignals> Connect(const platform::SimulatedSoundSettings&,
                                                              std::string&) override {
        struct CSilence : platform::ISimulatedSoundSignals {
            void ReadInputs(int32_t* const*, int) override {}
            void WriteOutputs(const int32_t* const*, int) override {}
        };
        return std::make_unique<CSilence>();
    }
};

class CDevice : public CMultiASIO_V2 {
public:
    explicit CDevice(bool isRealtime) : isRealtime_(isRealtime) {
        SetDriverName(platform::kSimulatedSoundName);
        if (!InitASIO()) lost = -1;
    }
    ~CDevice() override { UninitASIO(); }
    std::atomic<int64_t> lost{0};

private:
    bool AllocBuffers(int, int) override { return true; }
    void OnBlock(const platform::SoundTimeInfo& time, int) override {
        if (next_ == 0 && !isRealtime_) platform::SetThreadPriority(platform::CurrentThreadId(), 0);
        lost += (time.samplePosition - next_) / kFrames;
        next_ = time.samplePosition + kFrames;
    }
    const bool isRealtime_;
    int64_t next_ = 0;
};

class CTimerThread {
public:
    explicit CTimerThread(bool isRealtime) {
        if (!thread_.Start("timer", [this, isRealtime] { Run(isRealtime); })) late = -1;
    }
    ~CTimerThread() { stop_ = true; }
    std::atomic<int64_t> late{0};

private:
    void Run(bool isRealtime) {
        if (isRealtime) platform::SetThreadPriority(platform::CurrentThreadId(), 15, 48);
        const double periodNs = 1e9 * kFrames / kRate;
        const int64_t startNs = platform::MonotonicNs();
        for (int64_t block = 1; !stop_; ++block) {
            const auto dueNs = startNs + static_cast<int64_t>(static_cast<double>(block) * periodNs);
            platform::SleepUntilNs(dueNs);
            const auto missed = static_cast<int64_t>(static_cast<double>(platform::MonotonicNs() - dueNs) / periodNs);
            late += missed;
            block += missed;
        }
    }
    std::atomic<bool> stop_{false};
    platform::CThread thread_;
};

void LostBlocks(benchmark::State& state) {
    CSmallBlocks setup;
    platform::SetSimulatedSoundSetup(&setup);
    std::atomic<bool> stop{false};
    std::vector<std::unique_ptr<platform::CThread>> busy;
    for (int i = 0; i < kBusyThreads; ++i) {
        busy.push_back(std::make_unique<platform::CThread>());
        if (!busy.back()->Start("busy", [&stop] {
                while (!stop) {
                }
            })) {
            state.SkipWithError("no thread");
        }
    }
    {
        const CDevice device(true), plainDevice(false);
        const CTimerThread timer(true), plainTimer(false);
        int seconds = 0;
        for (auto _ : state) {
            platform::SleepMs(1000);
            ++seconds;
        }
        state.counters["blocks"] = seconds * kRate / kFrames;
        state.counters["lost, real-time"] = static_cast<double>(device.lost);
        state.counters["late, real-time"] = static_cast<double>(timer.late);
        state.counters["lost, normal"] = static_cast<double>(plainDevice.lost);
        state.counters["late, normal"] = static_cast<double>(plainTimer.late);
        state.counters["refused"] = platform::WasPriorityRefused();
    }
    stop = true;
    busy.clear();
    platform::SetSimulatedSoundSetup(nullptr);
}
BENCHMARK(LostBlocks)->UseRealTime()->Unit(benchmark::kSecond);

}  // namespace
