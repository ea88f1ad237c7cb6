#include <atomic>
#include <memory>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/RWLock.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/threads/Clock.h"
#include "support/WaitUntil.h"

namespace {

template <typename Lock>
class SimpleMutexKinds : public testing::Test {};
using LockKinds = testing::Types<CSimpleMutex, CSimpleCritSec>;
TYPED_TEST_SUITE(SimpleMutexKinds, LockKinds);

TYPED_TEST(SimpleMutexKinds, IsRecursiveAndNamesItsUsers) {
    TypeParam lock(std::string(300, 'x').c_str());
    EXPECT_EQ(std::string(lock.GetTitle()), std::string(255, 'x'));
    lock.Lock();
    EXPECT_STREQ(lock.GetOwnerWhere(), "def");
    ASSERT_TRUE(lock.TryLock("again"));
    EXPECT_STREQ(lock.GetOwnerWhere(), "again");

    std::thread([&lock] { EXPECT_FALSE(lock.TryLock("other")); }).join();
    EXPECT_FALSE(lock.IsWaiting());

    std::atomic<int> got{0};
    std::thread first([&] {
        lock.Lock("first");
        ++got;
        lock.Unlock();
    });
    std::thread second([&] {
        lock.Lock("second");
        ++got;
        lock.Unlock();
    });
    while (lock.GetWaitTime() < 20) platform::SleepMs(1);
    EXPECT_STRNE(lock.GetWaitingWhere(), nullptr);
    lock.Unlock();
    platform::SleepMs(5);
    EXPECT_EQ(got, 0);  // still held once
    lock.Unlock();
    first.join();
    second.join();
    EXPECT_EQ(got, 2);
    EXPECT_FALSE(lock.IsWaiting());
    EXPECT_EQ(lock.GetWaitTime(), 0u);
    EXPECT_STREQ(lock.GetOwnerWhere(), "");
}

TYPED_TEST(SimpleMutexKinds, DestructorWaitsForTheHolder) {
    auto owner = std::make_unique<TypeParam>("going");
    TypeParam* const lock = owner.get();
    std::atomic<bool> held{false};
    std::atomic<bool> released{false};
    std::thread holder([&] {
        lock->Lock();
        held = true;
        platform::SleepMs(20);
        released = true;
        lock->Unlock();
    });
    while (!held) std::this_thread::yield();
    owner.reset();
    EXPECT_TRUE(released);
    holder.join();
}

// The one who waits longest must stay visible to the freeze watchdog when another waiter got the lock.
TEST(SimpleMutex, RemainingWaiterStaysVisible) {
    CSimpleMutex lock("contended");
    std::atomic<bool> isTaken{false};
    std::atomic<bool> release{false};
    lock.Lock();
    const auto take = [&](const char* where) {
        lock.Lock(where);
        isTaken = true;
        while (!release) platform::SleepMs(1);
        lock.Unlock();
    };
    const auto isWaiting = [&lock](std::string_view where) {
        const char* const waiting = lock.GetWaitingWhere();
        return waiting && waiting == where;
    };
    std::thread first(take, "first");
    EXPECT_TRUE(WaitUntil([&] { return isWaiting("first"); }));
    std::thread second(take, "second");
    EXPECT_TRUE(WaitUntil([&] { return isWaiting("second"); }));
    platform::SleepMs(5);  // it shows itself a moment before it waits
    lock.Unlock();
    EXPECT_TRUE(WaitUntil([&] { return isTaken.load(); }));
    platform::SleepMs(15);
    EXPECT_TRUE(lock.IsWaiting());
    EXPECT_GE(lock.GetWaitTime(), 14u);
    release = true;
    first.join();
    second.join();
}

TEST(SimpleMutex, ReportsLongWaitsOnlyWhenMonitored) {
    CSimpleMutex monitored("monitored");
    CSimpleMutex silent("silent");
    silent.SetMonitored(false);
    const uint32_t before = StallRing::GetCounter();
    platform::StopTicksForTest(true);
    SetDeadlockMonitoring(true);
    monitored.Lock("holder");
    silent.Lock("holder");
    std::thread waiter([&] { CGrabSimpleMutex grab(&monitored, "waiter"); });
    std::thread silentWaiter([&] { CGrabSimpleMutex grab(&silent, "waiter"); });
    while (!monitored.IsWaiting() || !silent.IsWaiting()) platform::SleepMs(1);
    // A thread shows itself before it begins to count, so one jump of the clock might come too early.
    EXPECT_TRUE(WaitUntil([before, passedMs = 0u]() mutable {
        platform::SetTickOffsetForTest(passedMs += 2001);
        return StallRing::GetCounter() > before;
    }));
    monitored.Unlock();
    silent.Unlock();
    waiter.join();
    silentWaiter.join();
    SetDeadlockMonitoring(false);
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
    for (uint32_t i = before + 1; i <= StallRing::GetCounter(); ++i) {
        EXPECT_THAT(StallRing::GetText(static_cast<int>(i % 10)),
                    testing::MatchesRegex("STALL \\([0-9]+ ms\\): MTX monitored, WT: waiter, OWN: holder"));
    }
}

// Readers that hand the lock to each other, so that it is never free, must not keep a writer out.
TEST(RWLock, WriterGoesBeforeNewReaders) {
    CRWLock lock("rw");
    std::atomic<int> inside{0};
    std::atomic<int> entries{0};
    std::atomic<int> relays{0};
    std::atomic<bool> isWritten{false};
    const auto read = [&] {
        while (!isWritten) {
            const CGrabRWLock grab(lock, true);
            ++inside;
            const int own = ++entries;
            relays += WaitUntil([&] { return entries > own; }, 10);
            --inside;
        }
    };
    std::thread first(read);
    std::thread second(read);
    EXPECT_TRUE(WaitUntil([&] { return relays > 5; }));  // readers share
    std::thread writer([&] {
        const CGrabRWLock grab(lock, false);
        EXPECT_EQ(inside, 0);
        isWritten = true;
    });
    EXPECT_TRUE(WaitUntil([&] { return isWritten.load(); }));
    isWritten = true;
    for (std::thread* thread : {&first, &second, &writer}) thread->join();
}

}  // namespace
