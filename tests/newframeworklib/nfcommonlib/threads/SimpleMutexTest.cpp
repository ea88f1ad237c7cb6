#include <atomic>
#include <memory>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/RWLock.h"
#include "nfcommonlib/threads/SimpleMutex.h"
#include "platform/Clock.h"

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
    std::atomic<bool> release{false};
    lock.Lock();
    const auto take = [&] {
        lock.Lock();
        while (!release) platform::SleepMs(1);
        lock.Unlock();
    };
    std::thread first(take);
    std::thread second(take);
    platform::SleepMs(20);
    lock.Unlock();
    platform::SleepMs(30);
    EXPECT_TRUE(lock.IsWaiting());
    EXPECT_GE(lock.GetWaitTime(), 15u);
    release = true;
    first.join();
    second.join();
}

TEST(SimpleMutex, ReportsLongWaitsOnlyWhenMonitored) {
    CSimpleMutex monitored("monitored");
    CSimpleMutex silent("silent");
    silent.SetMonitored(false);
    const uint32_t before = StallRing::GetCounter();
    SetDeadlockMonitoring(true, true);
    monitored.Lock("holder");
    silent.Lock("holder");
    std::thread waiter([&] { CGrabSimpleMutex grab(&monitored, "waiter"); });
    std::thread silentWaiter([&] { CGrabSimpleMutex grab(&silent, "waiter"); });
    while (!monitored.IsWaiting() || !silent.IsWaiting()) platform::SleepMs(1);
    platform::SleepMs(5);
    platform::SetTickOffsetForTest(2000);
    platform::SleepMs(300);
    monitored.Unlock();
    silent.Unlock();
    waiter.join();
    silentWaiter.join();
    SetDeadlockMonitoring(false, false);
    platform::SetTickOffsetForTest(0);
    ASSERT_GT(StallRing::GetCounter(), before);
    for (uint32_t i = before + 1; i <= StallRing::GetCounter(); ++i) {
        EXPECT_THAT(StallRing::GetText(static_cast<int>(i % 10)),
                    testing::MatchesRegex("STALL \\(2[0-9]+ ms\\): MTX monitored, WT: waiter, OWN: holder"));
    }
}

TEST(RWLock, WriterGoesBeforeNewReaders) {
    CRWLock lock("rw");
    lock.LockShared();
    std::thread([&lock] { const CGrabRWLock second(lock, true); }).join();  // readers share
    std::atomic<bool> written{false};
    std::atomic<bool> sawWrite{false};
    std::thread writer([&] {
        const CGrabRWLock grab(lock, false);
        platform::SleepMs(5);
        written = true;
    });
    platform::SleepMs(20);
    EXPECT_FALSE(written);
    std::thread reader([&] {
        const CGrabRWLock grab(lock, true);
        sawWrite = written.load();
    });
    platform::SleepMs(20);
    lock.UnlockShared();
    writer.join();
    reader.join();
    EXPECT_TRUE(sawWrite);
}

}  // namespace
