#include <functional>
#include <stdexcept>
#include <thread>

#include <gmock/gmock.h>

#include "nfcommonlib/timers/GuiTimer.h"
#include "nfcommonlib/timers/MultimediaTimer.h"
#include "nfcommonlib/timers/TimerSyncRef.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"
#include "platform/threads/Event.h"
#include "platform/threads/Thread.h"
#include "support/WaitUntil.h"

using testing::Each;
using testing::ElementsAre;

namespace {

struct Ticks : CTimerHandler {
    explicit Ticks(std::function<void()> onTick = {}) : onTick(std::move(onTick)) {}
    void OnTimer(CTimerBase*) override {
        if (onTick) onTick();
        count++;
    }
    std::function<void()> onTick;
    std::atomic<int> count{0};
};

int CountTimersNamed(const std::string& name) {
    return static_cast<int>(std::ranges::count(CTimerManager::Get().GetTimers(), name, &TimerInfo::name));
}

}  // namespace

TEST(MultimediaTimer, LosesNoTickToASlowOrFaultyHandler) {
    Ticks steadyTicks, slowTicks([] { platform::SleepMs(15); });
    Ticks faultyTicks([here = std::this_thread::get_id()] {
        if (std::this_thread::get_id() != here) throw std::runtime_error("broken");
    });
    CTimer steady, slow, faulty;  // end before their handlers
    steady.SetHandler(&steadyTicks);
    slow.SetHandler(&slowTicks);
    faulty.SetHandler(&faultyTicks);
    faulty.Start(50, 1);
    slow.Start(100, 1);
    const int64_t beginUs = platform::MonotonicUs();
    steady.Start(5, 1);
    platform::SleepMs(390);
    // What a busy machine holds up comes soon; what is lost never comes.
    const auto isInTime = [&] {
        const int64_t expected = 1 + (platform::MonotonicUs() - beginUs) / 5000;  // one at once
        return std::abs(steadyTicks.count - expected) <= 2;
    };
    EXPECT_TRUE(WaitUntil(isInTime));
    steady.Stop();
    const int ticks = steadyTicks.count;
    platform::SleepMs(20);
    EXPECT_EQ(steadyTicks.count, ticks);
}

TEST(MultimediaTimer, SharedTimersOfOnePeriodRideTogether) {
    const std::thread::id thisThread = std::this_thread::get_id();
    int ticksHere = 0;
    Ticks firstTicks([&] { ticksHere += std::this_thread::get_id() == thisThread; }), otherTicks;
    Ticks secondTicks(firstTicks.onTick);
    CSharedTimer first, second, other;
    first.SetName("first");
    second.SetName("second");
    other.SetName("other");
    first.SetHandler(&firstTicks);
    second.SetHandler(&secondTicks);
    other.SetHandler(&otherTicks);

    first.Start(20, 1);
    EXPECT_EQ(ticksHere, 1);
    second.Start(20, 1);
    EXPECT_EQ(ticksHere, 1);
    other.Start(20, 2);
    EXPECT_EQ(CountTimersNamed("Shared Timer: first"), 1);
    EXPECT_EQ(CountTimersNamed("Shared Timer: second"), 0);
    EXPECT_EQ(CountTimersNamed("Shared Timer: other"), 1);

    first.Stop();
    const int ticksOfFirst = firstTicks.count, ticksOfSecond = secondTicks.count;
    EXPECT_TRUE(WaitUntil([&] { return secondTicks.count > ticksOfSecond + 1; }));
    EXPECT_EQ(firstTicks.count, ticksOfFirst);
    second.Stop();
    EXPECT_EQ(CountTimersNamed("Shared Timer: first"), 0);
}

// In a program that runs in real time the timers must not fall behind everything else by a change of priority. In a
// process of its own, where the system allows it.
TEST(MultimediaTimerDeathTest, StaysInRealTimeWithAPriorityOfItsOwn) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto isInRealTime = [] {
        if (!platform::SetThreadPriority(platform::CurrentProcessId(), 15)) return true;
        CTimerManager::Get().SetThreadPriorityCode(6);
        std::atomic<int> priority{0};
        Ticks ticks([&] { priority = platform::GetThreadPriority(platform::CurrentThreadId()); });
        CTimer timer;
        timer.SetHandler(&ticks);
        timer.Start(1, 1);
        return WaitUntil([&] { return ticks.count > 1; }) && priority == 15;
    };
    EXPECT_EXIT(platform::EndProcess(isInRealTime() ? 0 : 1), testing::ExitedWithCode(0), "");
}

TEST(MultimediaTimer, SharedTimersComeAndGoFromAllThreads) {
    std::atomic<int> ticksOfStopped{0};
    const auto work = [&] {
        for (int i = 0; i < 200; i++) {
            std::atomic<bool> running{true};
            Ticks ticks([&] { ticksOfStopped += !running; });
            CSharedTimer timer;
            timer.SetName("timer " + std::to_string(i));
            timer.SetHandler(&ticks);
            timer.Start(1, 1);
            timer.Stop();
            running = false;
        }
    };
    std::vector<std::thread> threads;
    for (int i = 0; i < 4; i++) threads.emplace_back(work);
    threads.emplace_back([] {  // a page that shows them
        for (int i = 0; i < 200; i++) CTimerManager::Get().GetTimers();
    });
    for (std::thread& thread : threads) thread.join();
    EXPECT_EQ(ticksOfStopped, 0);
}

TEST(TimerSyncRef, DeliversWholeBlocksAtTheAdjustedRate) {
    struct Consumer : ITimerSyncRef {
        void OnTimerSyncRef(CTimerSyncRef*, int samples) override { blocks.push_back(samples); }
        std::vector<int> blocks;
    } consumer;
    CTimerSyncRef reference;
    reference.SetConsumer(&consumer);
    reference.Setup(0, 144, CTimerSyncRef::Mode::AdjustedBlocks);  // refused
    reference.Setup(48000, 144, CTimerSyncRef::Mode::AdjustedBlocks);
    reference.Stop();
    consumer.blocks.clear();

    // The first tick comes far too late and drops the time before it.
    int64_t nowUs = platform::MonotonicUs() + 1000000;
    const auto run = [&](int ms) {
        for (int i = 0; i < ms; i++) reference.Deliver(nowUs += 1000);
        return std::exchange(consumer.blocks, {}).size();
    };
    reference.Deliver(nowUs);
    EXPECT_THAT(consumer.blocks, ElementsAre());
    run(10);
    EXPECT_EQ(run(3000), 1000u);
    reference.SetRate(48000 * 1.01);
    EXPECT_NEAR(static_cast<double>(run(30000)), 10100, 1);

    // One late tick makes up for the missed steps.
    nowUs += 90000;
    reference.Deliver(nowUs);
    EXPECT_NEAR(static_cast<double>(consumer.blocks.size()), 30, 1);
    EXPECT_THAT(consumer.blocks, Each(144));
}

TEST(GuiTimer, TicksOnlyInTheLoopOfItsThread) {
    struct Handler : CGuiTimer_Handler {
        void OnGuiTimer(CGuiTimer* timer) override {
            calls++;
            if (doomed) doomed.reset();
            if (calls == 2) timer->Stop();
        }
        std::unique_ptr<CGuiTimer> doomed = std::make_unique<CGuiTimer>();
        int calls = 0;
    } handler;
    EXPECT_EQ(ServeGuiTimers(), platform::kForever);
    CGuiTimer timer;
    timer.Start(1);
    EXPECT_FALSE(timer.IsRunning());  // no handler
    timer.SetHandler(&handler);
    handler.doomed->SetHandler(&handler);
    timer.Start(2);
    handler.doomed->Start(2);
    std::thread([] { EXPECT_EQ(ServeGuiTimers(), platform::kForever); }).join();
    platform::SleepMs(10);
    EXPECT_LE(ServeGuiTimers(), 2u);
    EXPECT_EQ(handler.calls, 1);  // missed ticks are dropped, and the timer that went in between is not called
    platform::SleepMs(3);
    EXPECT_EQ(ServeGuiTimers(), platform::kForever);
    EXPECT_EQ(handler.calls, 2);
}
