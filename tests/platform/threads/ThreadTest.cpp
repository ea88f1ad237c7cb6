#include <algorithm>

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files/File.h"
#include "platform/threads/Event.h"
#include "platform/threads/InheritPriority.h"
#include "platform/threads/Thread.h"
#include "support/WaitUntil.h"

namespace platform {
namespace {

TEST(Thread, ListsItselfByNameAndEndsWithJoin) {
    CEvent end;
    CThread thread;
    ASSERT_TRUE(thread.Start(
        "CWorker::threadWithALongName", [&end] { end.Wait(); }, 64 * 1024));
    const auto threads = ListProcessThreads();
    const auto entry = std::find_if(threads.begin(), threads.end(),
                                    [&thread](const ThreadInfo& info) { return info.id == thread.GetId(); });
    ASSERT_NE(entry, threads.end());
    EXPECT_EQ(entry->name, "CWorker::thread");
    end.Set();
    thread.Join();
    EXPECT_FALSE(thread.IsJoinable());
}

// A worker that lowers itself or is pinned must not pass that on to the threads it starts.
TEST(Thread, BeginsWithTheDefaultsOfTheProcess) {
    const uint64_t processMask = GetThreadAffinity(CurrentThreadId());
    const int processPriority = GetThreadPriority(CurrentThreadId());  // below 0 under nice
    int lowered = 0;
    int inner = -1;
    uint64_t innerMask = 0;
    CThread worker;
    ASSERT_TRUE(worker.Start("worker", [&] {
        const uint32_t id = CurrentThreadId();
        SetThreadPriority(id, -15);
        SetThreadAffinity(id, processMask & (~processMask + 1));
        lowered = GetThreadPriority(id);
        CThread child;
        if (!child.Start("child", [&] {
                inner = GetThreadPriority(CurrentThreadId());
                innerMask = GetThreadAffinity(CurrentThreadId());
            })) {
            return;
        }
        child.Join();
    }));
    worker.Join();
    EXPECT_TRUE(lowered == -15 || WasPriorityRefused());
    EXPECT_EQ(inner, processPriority);
    EXPECT_EQ(innerMask, processMask);
}

TEST(Thread, RefusalsDoNoHarm) {
    const uint32_t id = CurrentThreadId();
    const uint64_t mask = GetThreadAffinity(id);
    EXPECT_FALSE(SetThreadAffinity(id, 0));
    EXPECT_EQ(GetThreadAffinity(id), mask);
    EXPECT_FALSE(SetThreadPriority(0x7FFFFFFF, 15));
    EXPECT_TRUE(WasPriorityRefused());
    CThread thread;
    EXPECT_FALSE(thread.Start(
        "too large", [] {}, size_t{1} << 60));
    EXPECT_FALSE(thread.IsJoinable());
}

TEST(Thread, HoldersOfALockGetThePriorityOfWhoWaits) {
    constexpr int kWaiterOrder = 42;
    std::recursive_mutex mutex;
    InheritPriority(mutex);
    const std::string self = "/proc/self/task/" + std::to_string(CurrentThreadId()) + "/stat";
    const auto runsAsWaiter = [&self] {
        const std::string state = ReadWholeFile(self).value_or("");
        return state.find(" " + std::to_string(-1 - kWaiterOrder) + " ") != std::string::npos;
    };
    std::unique_lock lock(mutex);
    std::atomic<bool> isRefused{false};
    CThread waiter;
    ASSERT_TRUE(waiter.Start("audio", [&] {
        isRefused = !SetThreadPriority(CurrentThreadId(), 15, kWaiterOrder);
        const std::lock_guard guard(mutex);
    }));
    EXPECT_TRUE(WaitUntil([&] { return isRefused || runsAsWaiter(); }));
    lock.unlock();
    waiter.Join();
    if (isRefused) GTEST_SKIP() << "no right to real-time priority";
    EXPECT_FALSE(runsAsWaiter());
}

// Who calls vfork waits for the child as others do for a disk.
TEST(Thread, AThreadThatCannotBeWokenIsNoticed) {
#if defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "The thread sanitizer makes a fork of it, which waits for nobody.";
#endif
    CThread thread;
    ASSERT_TRUE(thread.Start("device", [] {
        const pid_t child = vfork();
        if (child == 0) {
            usleep(300'000);
            _exit(0);
        }
        waitpid(child, nullptr, 0);
    }));
    EXPECT_TRUE(WaitUntil(IsHeldUpByDevice));
    thread.Join();
    EXPECT_TRUE(WaitUntil([] { return !IsHeldUpByDevice(); }));
}

TEST(Thread, FlushesDenormals) {
    float result = 1;
    CThread thread;
    ASSERT_TRUE(thread.Start("audio", [&result] {
        SetFlushToZero();
        volatile float tiny = 1e-38f;
        result = tiny * 0.01f;
    }));
    thread.Join();
    EXPECT_EQ(result, 0.0f);
}

}  // namespace
}  // namespace platform
