#include <functional>
#include <stdexcept>

#include <gmock/gmock.h>

#include "nfcommonlib/timers/UtilityTimer.h"
#include "support/WaitUntil.h"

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

// Time only passes by jumps, and starts shortly before its 32 bits overflow.
class UtilityTimerTest : public testing::Test {
protected:
    UtilityTimerTest() {
        platform::StopTicksForTest(true);
        Jump(0u - platform::TickCount() - 50);
    }
    ~UtilityTimerTest() override {
        platform::SetTickOffsetForTest(0);
        platform::StopTicksForTest(false);
    }

    void Jump(platform::TickMs ms) { platform::SetTickOffsetForTest(offset_ += ms); }

    // Until the singleton has looked at all its timers at least so many times.
    void Pass(CUtilityTimerSingleton& singleton, int passes = 1) {
        CUtilityTimer last;
        Counter counter;
        StartOn(singleton, last, counter, 1'000'000);
        for (int i = 0; i < passes; i++) {
            last.Trigger();
            EXPECT_TRUE(WaitUntil([&] { return counter.calls > i; }));
        }
    }
    void StartOn(CUtilityTimerSingleton& singleton, CUtilityTimer& timer, Counter& counter, int intervalMs) {
        timer.SetSingleton(singleton);
        timer.Start(&counter, intervalMs);
    }

private:
    std::atomic<platform::TickMs> offset_{0};
};

}  // namespace

TEST_F(UtilityTimerTest, KeepsItsRateBesideASlowNeighbour) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer steady, slow;
    Counter steadyCalls, slowCalls([&] { Jump(400); });
    StartOn(singleton, steady, steadyCalls, 100);
    StartOn(singleton, slow, slowCalls, 1000);
    Pass(singleton);
    const platform::TickMs start = platform::TickCount();
    for (int i = 0; i < 30; i++) {
        Jump(100);
        Pass(singleton);
    }
    EXPECT_GE(slowCalls.calls, 3);
    // What a slow pass holds up is made up for, and a call comes after its interval.
    Pass(singleton, 5);
    EXPECT_EQ(steadyCalls.calls, static_cast<int>((platform::TickCount() - start - 1) / 100));
}

TEST_F(UtilityTimerTest, MakesUpForALimitedTimeOnly) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer shortTimer, longTimer;
    Counter shortCalls, longCalls;
    StartOn(singleton, shortTimer, shortCalls, 250);
    StartOn(singleton, longTimer, longCalls, 2000);
    Pass(singleton);
    ASSERT_EQ(shortCalls.calls, 0);
    Jump(60000);
    Pass(singleton);
    Jump(1);
    Pass(singleton, 6);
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
    Pass(singleton);
    Jump(10);
    Pass(singleton, 3);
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
    Pass(singleton);
    timer.Trigger();
    Pass(singleton, 2);
    EXPECT_EQ(counter.calls, 1);
    timer.Suspend();
    timer.Trigger();
    Pass(singleton);
    EXPECT_EQ(counter.calls, 1);

    // The time since its first life doesn't count.
    timer.Stop();
    Jump(60000);
    timer.Start(&counter, 5000);
    Pass(singleton, 2);
    EXPECT_EQ(counter.calls, 1);
}

TEST_F(UtilityTimerTest, AnExceptionCostsNoOtherTimerItsCalls) {
    CUtilityTimerSingleton singleton("test");
    CUtilityTimer faulty, next;
    Counter faultyCalls([] { throw std::runtime_error("broken"); }), nextCalls;
    StartOn(singleton, faulty, faultyCalls, 10);
    StartOn(singleton, next, nextCalls, 10);
    Pass(singleton);
    Jump(15);
    Pass(singleton);
    EXPECT_EQ(nextCalls.calls, 1);
    Jump(10);
    Pass(singleton);
    EXPECT_EQ(nextCalls.calls, 2);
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
    Pass(singleton);
    Jump(10);
    while (!inside) platform::SleepMs(1);
    timer.Stop();
    EXPECT_FALSE(inside);
    const int calls = counter.calls;
    Pass(singleton, 2);
    EXPECT_EQ(counter.calls, calls);
}
