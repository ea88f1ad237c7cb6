#include <functional>

#include <gmock/gmock.h>

#include "nfcommonlib/timers/UtilityTimer.h"

namespace {

struct Counter : CUtilityTimerCallback {
    explicit Counter(std::function<void()> onTick = {}) : onTick(std::move(onTick)) {}
    void OnTimer(CUtilityTimer*) override {
        if (onTick) onTick();
        calls++;
    }
    std::function<void()> onTick;
    std::atomic<int> calls{0};
};

// Lets the clock jump, and starts shortly before its 32 bits overflow.
class UtilityTimerTest : public testing::Test {
protected:
    UtilityTimerTest() { Jump(0u - platform::TickCount() - 50); }
    ~UtilityTimerTest() override { platform::SetTickOffsetForTest(0); }

    void Jump(platform::TickMs ms) { platform::SetTickOffsetForTest(offset_ += ms); }
    void StartOn(CUtilityTimerSingleton& singleton, CUtilityTimer& timer, Counter& counter, int intervalMs) {
        timer.SetSingleton(singleton);
        timer.Start(&counter, intervalMs);
    }

private:
    platform::TickMs offset_ = 0;
};

}  // namespace

TEST_F(UtilityTimerTest, KeepsItsRateBesideASlowNeighbour) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer steady, slow;
    Counter steadyCalls, slowCalls([] { platform::SleepMs(40); });
    const int64_t startUs = platform::MonotonicUs();
    StartOn(singleton, steady, steadyCalls, 20);
    StartOn(singleton, slow, slowCalls, 100);
    platform::SleepMs(600);
    slow.Stop();
    platform::SleepMs(100);
    steady.Stop();
    const auto intervals = static_cast<int>((platform::MonotonicUs() - startUs) / 20000);
    EXPECT_GE(slowCalls.calls, 4);
    EXPECT_NEAR(steadyCalls.calls, intervals, 4);  // what a slow pass holds up is made up for
}

TEST_F(UtilityTimerTest, MakesUpForALimitedTimeOnly) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer shortTimer, longTimer;
    Counter shortCalls, longCalls;
    StartOn(singleton, shortTimer, shortCalls, 250);
    StartOn(singleton, longTimer, longCalls, 2000);
    platform::SleepMs(50);
    ASSERT_EQ(shortCalls.calls, 0);
    Jump(60000);
    platform::SleepMs(150);
    EXPECT_EQ(shortCalls.calls, 1 + 4);  // the one that was due, and those of a second
    EXPECT_EQ(longCalls.calls, 1 + 3);   // and those of three intervals
}

TEST_F(UtilityTimerTest, CallbacksMayStopStartAndDestroyTimers) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer last;
    Counter lastCalls;
    auto doomed = std::make_unique<CUtilityTimer>();
    Counter doomedCalls([&] { doomed.reset(); });
    CUtilityTimer once;
    Counter onceCalls([&] { once.Stop(); });
    StartOn(singleton, *doomed, doomedCalls, 1);
    StartOn(singleton, once, onceCalls, 1);
    StartOn(singleton, last, lastCalls, 1);
    platform::SleepMs(100);
    EXPECT_EQ(doomedCalls.calls, 1);
    EXPECT_EQ(onceCalls.calls, 1);
    EXPECT_GE(lastCalls.calls, 3);
    std::vector<CUtilityTimerStatistics> statistics;
    singleton.GetStatistics(statistics);
    ASSERT_EQ(statistics.size(), 1u);
    EXPECT_EQ(statistics[0].timer, &last);
    EXPECT_GE(statistics[0].callCount, 3u);
}

TEST_F(UtilityTimerTest, StartsAnewAfterStopAndFiresWhenTriggered) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer timer;
    Counter counter;
    StartOn(singleton, timer, counter, 5000);
    platform::SleepMs(30);
    timer.Trigger();
    platform::SleepMs(40);
    EXPECT_EQ(counter.calls, 1);
    timer.Suspend();
    timer.Trigger();
    platform::SleepMs(30);
    EXPECT_EQ(counter.calls, 1);

    // The time since its first life doesn't count.
    timer.Stop();
    Jump(60000);
    timer.Start(&counter, 5000);
    platform::SleepMs(50);
    EXPECT_EQ(counter.calls, 1);
}

TEST_F(UtilityTimerTest, StopWaitsForTheRunningCallback) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer timer;
    std::atomic<bool> inside{false};
    Counter counter([&] {
        inside = true;
        platform::SleepMs(50);
        inside = false;
    });
    StartOn(singleton, timer, counter, 1);
    while (!inside) platform::SleepMs(1);
    timer.Stop();
    EXPECT_FALSE(inside);
    const int calls = counter.calls;
    platform::SleepMs(40);
    EXPECT_EQ(counter.calls, calls);
}
