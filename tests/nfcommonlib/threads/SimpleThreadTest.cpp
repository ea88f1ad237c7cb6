#include <atomic>
#include <functional>
#include <random>
#include <stdexcept>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sched.h>

#include "nfcommonlib/threads/Body.h"
#include "nfcommonlib/threads/DeadlockMonitoring.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"
#include "support/WaitUntil.h"

namespace {

using testing::Contains;
using testing::Not;

TEST(SimpleThread, WakeContinuesAndStopEnds) {
    std::atomic<int> passes{0};
    CBody body([&passes](CSimpleThread& thread) {
        while (thread.WaitForStop(60'000)) ++passes;
    });
    CSimpleThread thread("Test::thread", &body);
    thread.Stop();  // never started
    thread.Wake();  // dropped: it does not run

    for (int run = 1; run <= 3; ++run) {
        ASSERT_EQ(thread.Start(), 0);
        EXPECT_TRUE(thread.IsActive());
        EXPECT_EQ(thread.Start(), 0);  // runs already
        EXPECT_EQ(passes, run - 1);
        thread.Wake();
        while (passes < run) std::this_thread::yield();
        const uint32_t before = platform::TickCount();
        thread.Stop();
        EXPECT_LT(platform::TickCount() - before, 5000u);
        EXPECT_FALSE(thread.IsActive());
        EXPECT_EQ(thread.GetThreadId(), 0u);
    }
}

TEST(SimpleThread, RestartsWhileTheOldBodyIsStillLeaving) {
    std::atomic<int> entered{0};
    std::atomic<int> inside{0};
    std::atomic<bool> mayLeave{false};
    CBody body([&](CSimpleThread& thread) {
        ++entered;
        EXPECT_EQ(++inside, 1);
        while (thread.WaitForStop(60'000)) {
        }
        while (!mayLeave) platform::SleepMs(1);
        platform::SleepMs(20);
        --inside;
    });
    CSimpleThread thread("Test::thread", &body);
    ASSERT_EQ(thread.Start(), 0);
    thread.RequestStop();
    EXPECT_FALSE(thread.StopWithTimeout(1));
    mayLeave = true;
    ASSERT_EQ(thread.Start(), 0);
    while (entered < 2) std::this_thread::yield();
    EXPECT_TRUE(thread.IsActive());
}

TEST(SimpleThread, MayStopAndDestroyItself) {
    std::atomic<bool> done{false};
    CBody body([&done](CSimpleThread& thread) {
        thread.Stop();
        EXPECT_FALSE(thread.IsRunning());
        delete &thread;
        done = true;
    });
    auto* const thread = new CSimpleThread("Test::thread", &body);
    ASSERT_EQ(thread->Start(), 0);
    while (!done) std::this_thread::yield();
}

TEST(SimpleThread, NobodyWaitsForABodyThatWasGivenUp) {
    std::atomic<bool> entered{false}, release{false}, left{false};
    CBody body([&](CSimpleThread&) {
        entered = true;
        while (!release) platform::SleepMs(1);
        left = true;
    });
    {
        CSimpleThread thread("Test::thread", &body);
        ASSERT_EQ(thread.Start(), 0);
        while (!entered) std::this_thread::yield();
        SetProcessDetaching(true);
        thread.Stop();
        EXPECT_FALSE(thread.IsActive());
    }
    SetProcessDetaching(false);
    release = true;
    while (!left) std::this_thread::yield();
}

std::string faultText;

TEST(SimpleThread, ExceptionEndsOnlyTheBody) {
    SetThreadFaultHook([](const char* name, const char* activity, const char* what) {
        faultText = std::string(name) + "/" + activity + "/" + what;
    });
    CBody body([](CSimpleThread&) {
        SetThreadActivity("reading");
        throw std::runtime_error("broken");
    });
    CSimpleThread thread("Test::thread", &body);
    ASSERT_EQ(thread.Start(), 0);
    EXPECT_TRUE(thread.StopWithTimeout(5000));
    EXPECT_TRUE(thread.HasFaulted());
    EXPECT_EQ(faultText, "Test::thread/reading/broken");
    EXPECT_EQ(thread.Start(), 0);  // its owner may try again
    SetThreadFaultHook(nullptr);
    thread.Stop();
}

std::string printed;
std::atomic<int> printedLines{0};

TEST(SimpleThread, ReportsSlowEndings) {
    platform::StopTicksForTest(true);
    CBody body([](CSimpleThread& thread) {
        SetThreadActivity("closing");
        while (!thread.IsStopping()) platform::SleepMs(1);
        int expectedLines = 0;
        for (const uint32_t elapsedMs : {490u, 501u, 1001u, 1002u}) {
            platform::SetTickOffsetForTest(elapsedMs);
            const bool isReported = elapsedMs == 501 || elapsedMs == 1002;
            if (!isReported) platform::SleepMs(30);
            expectedLines += isReported;
            EXPECT_TRUE(WaitUntil([expectedLines] { return printedLines == expectedLines; })) << elapsedMs;
        }
    });
    CSimpleThread thread("Test::thread", &body);
    ASSERT_EQ(thread.Start(), 0);
    SetDeadlockMonitoring(true);
    printed.clear();
    SetDebugPrintCallback([](const char* text, int) {
        printed += text;
        ++printedLines;
    });
    thread.Stop();
    SetDebugPrintCallback(nullptr);
    SetDeadlockMonitoring(false);
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
    EXPECT_EQ(printed,
              "Test::thread waiting for shutdown for 501 ms (closing)\n"
              "Test::thread waiting for shutdown for 1002 ms (closing)\n");
}

TEST(SimpleThread, ExternalThreadsAreThoseWithoutAnObject) {
    platform::CEvent end;
    CBody body([](CSimpleThread& thread) {
        while (thread.WaitForStop(60'000)) {
        }
    });
    CSimpleThread own("Test::thread", &body);
    ASSERT_EQ(own.Start(), 0);

    platform::CThread foreign;
    ThreadSnapshotBegin("some library");
    ASSERT_TRUE(foreign.Start("x", [&end] { end.Wait(); }));
    ThreadSnapshotEnd();

    std::vector<ThreadListEntry> threads;
    ASSERT_TRUE(CSimpleThreadManager::Get().GetExternalThreads(threads));
    const auto hasId = [](uint32_t id) { return testing::Field(&ThreadListEntry::threadId, id); };
    EXPECT_THAT(threads, Not(Contains(hasId(own.GetThreadId()))));
    EXPECT_THAT(threads, Contains(testing::AllOf(hasId(foreign.GetId()),
                                                 testing::Field(&ThreadListEntry::name, "some library"))));
    end.Set();
}

TEST(SimpleThread, PrioritiesHaveNames) {
    struct Case {
        int code;
        const char* name;
        int level;
    };
    const Case cases[] = {
        {-15, "IDLE", -15},
        {0, "NORMAL", 0},
        {15, "TIME_CRITICAL", 15},
        {4100, "ACTUAL 4", 2},
        {4096 + 15, "ACTUAL 15", 15},
        {65538, "AUDIO_HIGH", 15},
        {65543, "PRO_AUDIO_CRITICAL", 15},
        {7, "Unknown (7)", 7},
    };
    for (const Case& test : cases) {
        EXPECT_EQ(ThreadPriorityName(test.code), test.name);
        EXPECT_EQ(WindowsPriorityLevel(test.code), test.level);
    }
}

// An operator may let the whole program run in real time, against gaps in the audio. In a process of its own, where the
// system allows it.
TEST(SimpleThreadDeathTest, InARealtimeProgramLogsComeBehindTheGenerator) {
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    const auto isBehind = [](int code) {
        constexpr int kGeneratorOrder = 10;
        sched_param parameters = {};
        return SetThreadPriorityCode(platform::CurrentThreadId(), code) && sched_getparam(0, &parameters) == 0 &&
               parameters.sched_priority < kGeneratorOrder;
    };
    const auto areAllBehind = [&] {
        if (!platform::SetThreadPriority(platform::CurrentProcessId(), 15)) return true;
        return isBehind(-15) && isBehind(0) && !isBehind(15);
    };
    EXPECT_EXIT(platform::EndProcess(areAllBehind() ? 0 : 1), testing::ExitedWithCode(0), "");
}

// Threads that are started, woken, stopped and restarted at random, from their owner and from others. Most useful under
// the thread sanitizer, where CORVEX_STRESS_SECONDS makes it longer.
TEST(SimpleThread, SurvivesRandomUse) {
    const char* const seconds = std::getenv("CORVEX_STRESS_SECONDS");
    const int64_t endNs =
        platform::MonotonicNs() + (seconds ? std::atoi(seconds) * int64_t{1'000'000'000} : 200'000'000);
    std::atomic<int> inside[4] = {};
    CBody body([&inside](CSimpleThread& thread) {
        std::atomic<int>& count = inside[thread.GetUserTag()];
        EXPECT_EQ(++count, 1);
        while (thread.WaitForStop(thread.GetUserTag() + 1u)) SetThreadActivity("working");
        --count;
    });
    std::vector<std::thread> owners;
    CSimpleThread threads[4];
    for (int i = 0; i < 4; ++i) {
        threads[i].SetHandler(&body);
        threads[i].SetUserTag(i);
        owners.emplace_back([&, i] {
            std::mt19937 random(static_cast<unsigned>(i));
            while (platform::MonotonicNs() < endNs) {
                CSimpleThread& own = threads[i];
                CSimpleThread& other = threads[random() % 4];
                switch (random() % 8) {
                    case 0:
                    case 1:
                        own.SetName("Test::" + std::to_string(random() % 100));
                        EXPECT_EQ(own.Start(), 0);
                        break;
                    case 2:
                        own.Stop();
                        break;
                    case 3:
                        other.Wake();
                        break;
                    case 4:
                        own.RequestStop();
                        break;
                    case 5:
                        own.StopWithTimeout(random() % 3);
                        break;
                    case 6:
                        own.SetPriority(random() % 2 ? 0 : 1);
                        break;
                    default:
                        CSimpleThreadManager::Get().GetStatusLines();
                        break;
                }
            }
        });
    }
    for (std::thread& owner : owners) owner.join();
    for (CSimpleThread& thread : threads) {
        thread.Stop();
        EXPECT_EQ(inside[thread.GetUserTag()], 0);
    }
}

}  // namespace
