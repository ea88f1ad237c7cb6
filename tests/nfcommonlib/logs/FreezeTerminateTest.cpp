#include <algorithm>
#include <cstdlib>
#include <functional>
#include <mutex>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include "nfcommonlib/logs/FreezeTerminate.h"
#include "nfcommonlib/net/TcpConsole.h"
#include "nfcommonlib/threads/Body.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/threads/Clock.h"

namespace {

using testing::ContainsRegex;
using testing::MatchesRegex;

std::mutex printedMutex;
std::string printed;

std::string TakePrinted() {
    const std::lock_guard guard(printedMutex);
    return std::exchange(printed, "");
}

// Time stands still but for the steps that the tests make.
class FreezeTerminate : public testing::Test {
protected:
    FreezeTerminate() {
        const char* const file = std::getenv("CORVEX_FREEZE_LOG");
        isHangingProgram_ = file != nullptr;
        settings.logFile = isHangingProgram_ ? file
                                             : platform::TempFolder() + "/corvex-freeze." +
                                                   std::to_string(platform::CurrentProcessId());
        setenv("CORVEX_FREEZE_LOG", settings.logFile.c_str(), 1);
        platform::StopTicksForTest(true);
        SetDebugPrintCallback([](const char* text, int) {
            const std::lock_guard guard(printedMutex);
            printed += text;
        });
    }
    ~FreezeTerminate() override {
        watchdog.Stop();
        SetDebugPrintCallback(nullptr);
        platform::SetTickOffsetForTest(0);
        platform::StopTicksForTest(false);
        if (isHangingProgram_) return;
        unsetenv("CORVEX_FREEZE_LOG");
        (void)!platform::DeleteFile(settings.logFile);
    }

    // What one pass, so many ms after the start, reports.
    std::string Check(uint32_t atMs) {
        platform::SetTickOffsetForTest(atMs);
        TakePrinted();
        TimedOperation* const last = watchdog.TimedOperationStart("end of pass", -1, 1'000'000'000);
        watchdog.Wake();
        std::string text;
        size_t end = text.npos;
        while (end == text.npos) {
            platform::SleepMs(1);
            text += TakePrinted();
            end = text.find("FreezeTerminate: operation end of pass");
        }
        watchdog.TimedOperationEnd(last);
        return text.substr(0, end);
    }

    std::string ReadLog() { return platform::ReadWholeFile(settings.logFile).value_or(""); }

    bool isHangingProgram_;
    FreezeTerminateSettings settings;
    CFreezeTerminate watchdog;
};

TEST_F(FreezeTerminate, EndsAProcessThatHangs) {
    struct Farewell : CFreezeTerminate_Callback {
        void OnTerminate() override { std::fputs("farewell", stderr); }
    };
    const auto hang = [this] {
        Farewell farewell;
        settings.callback = &farewell;
        CTcpConsoleSettings consoleSettings;
        CTcpConsole console;  // whose output leaves first, for which a moment suffices
        console.Start(consoleSettings);
        std::atomic<bool> isBusy{false};
        CBody body([&isBusy](CSimpleThread& thread) {
            thread.SetStateText("busy");
            SetThreadActivity("reading a dead disk");
            isBusy = true;
            for (;;) platform::SleepMs(1000);
        });
        CSimpleThread thread("Test::thread", &body);
        thread.Start();
        while (!isBusy) platform::SleepMs(1);
        watchdog.Start(settings);
        for (const uint32_t atMs : {8000, 10000, 12000, 64000}) Check(atMs);
        platform::SetTickOffsetForTest(68000);
        watchdog.Wake();
        platform::SleepMs(20000);
    };
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    EXPECT_EXIT(hang(), testing::ExitedWithCode(99), "farewell");
    const std::string time = "[0-9-]+ [0-9:]+ ";
    const std::string who = "thread Test::thread \\(busy\\) \\[reading a dead disk\\] is stalled: ";
    EXPECT_THAT(ReadLog(), ContainsRegex(time + who + "\\(7000 ms\\) \\(EX 2000 GP 60000\\)\r\n(.|\n)*" + time + who +
                                         "\\(67000 ms\\) \\(EX 62000 GP 60000\\) - TERMINATING\r\n"));
}

// Who calls vfork waits for the child as others do for a disk.
TEST_F(FreezeTerminate, ASlowDiskEndsNothingInAMomentWithoutAWait) {
#if defined(__SANITIZE_THREAD__)
    GTEST_SKIP() << "The thread sanitizer makes a fork of it, which waits for nobody.";
#endif
    int disk[2];
    ASSERT_EQ(pipe(disk), 0);
    std::atomic<bool> hasAnswered{false}, isReleased{false};
    CBody body([&](CSimpleThread&) {
        const pid_t child = vfork();
        if (child == 0) {
            char answer;
            _exit(read(disk[0], &answer, 1) == 1 ? 0 : 1);
        }
        hasAnswered = true;
        waitpid(child, nullptr, 0);
        while (!isReleased) platform::SleepMs(1);
    });
    CSimpleThread thread("Test::thread", &body);
    thread.Start();
    watchdog.Start(settings);
    for (const uint32_t atMs : {8000, 10000, 12000, 14000, 16000, 68000}) Check(atMs);
    ASSERT_EQ(write(disk[1], "", 1), 1);
    while (!hasAnswered) platform::SleepMs(1);
    EXPECT_THAT(Check(70000), ContainsRegex("thread Test::thread "));
    EXPECT_EQ(ReadLog().find("TERMINATING"), std::string::npos);
    isReleased = true;
    thread.Stop();
    for (const int end : disk) close(end);
}

TEST_F(FreezeTerminate, KnowsThreadsThatHangFromThoseThatWork) {
    std::atomic<bool> isReleased{false};
    const auto work = [&isReleased] {
        while (!isReleased) platform::SleepMs(1);
    };
    CBody waits([](CSimpleThread& thread) {
        while (thread.WaitForStop(platform::kForever)) {
        }
    });
    CBody works([work](CSimpleThread&) { work(); });
    CBody worksAfterWait([work](CSimpleThread& thread) {
        (void)thread.WaitForStop(3000);
        work();
    });
    CSimpleThread waiting("waiting", &waits), stalled("stalled", &works), exempt("exempt", &works),
        patient("patient", &works), allowed("allowed", &worksAfterWait), stopping("stopping", &works);
    exempt.SetStallCheckExempt(true);
    stopping.SetStallCheckExempt(true);
    patient.SetFreezeLimits(30000, 0);
    for (CSimpleThread* thread : {&waiting, &stalled, &exempt, &patient, &allowed, &stopping}) thread->Start();
    allowed.Wake();
    std::thread stopper([&stopping] { stopping.Stop(); });
    while (!stopping.IsStopping() || allowed.IsInWait()) platform::SleepMs(1);
    watchdog.Start(settings);

    EXPECT_EQ(Check(4500), "");
    EXPECT_THAT(Check(7000), MatchesRegex("FreezeTerminate: thread stalled [^\n]* is stalled: [^\n]*ctr 0\\)\n"
                                          "FreezeTerminate: thread stopping [^\n]* isn't stopping: [^\n]*ctr 0\\)\n"));
    EXPECT_THAT(Check(9000), MatchesRegex("[^\n]*thread stalled [^\n]*ctr 1\\)\n[^\n]*thread allowed [^\n]*ctr 0\\)\n"
                                          "[^\n]*thread stopping [^\n]*ctr 1\\)\n"));
    EXPECT_THAT(Check(32000), ContainsRegex("thread patient "));
    isReleased = true;
    stopper.join();
    for (CSimpleThread* thread : {&waiting, &stalled, &exempt, &patient, &allowed}) thread->Stop();
    EXPECT_EQ(Check(90000), "");
}

TEST_F(FreezeTerminate, WatchesLocksAndAnnouncedOperations) {
    EXPECT_EQ(watchdog.TimedOperationStart("too early", 1000, 0), nullptr);
    watchdog.TimedOperationEnd(nullptr);
    watchdog.Start(settings);
    CSimpleMutex lock("Test::mutex");
    TimedOperation* const operation = watchdog.TimedOperationStart("ProcBaseShutdown", 15000, 120000);
    for (int episode = 0; episode < 2; ++episode) {
        platform::SetTickOffsetForTest(0);
        lock.Lock("holder");
        std::thread waiter([&lock] { const CGrabSimpleMutex guard(&lock, "waiter"); });
        while (!lock.IsWaiting()) platform::SleepMs(1);
        EXPECT_EQ(Check(4500), "");
        EXPECT_THAT(Check(6000), MatchesRegex("FreezeTerminate: running mutex Test::mutex stalled waiter for 6000 ms, "
                                              "owned by holder \\(exceeded 1000, GP 60000, ctr 0\\)\n"));
        EXPECT_THAT(Check(7000), ContainsRegex("ctr 1\\)\n"));
        lock.Unlock();
        waiter.join();
        EXPECT_EQ(Check(8000), "");
    }
    EXPECT_THAT(Check(16000), MatchesRegex("FreezeTerminate: operation ProcBaseShutdown is taking too long: "
                                           "\\(16000 ms\\) \\(exceeded 1000, GP 120000, ctr 0\\)\n"));
    watchdog.TimedOperationEnd(operation);
    EXPECT_EQ(Check(17000), "");

    // The first report of each episode.
    const std::string log = ReadLog();
    size_t count = 0;
    for (size_t at = log.find("Test::mutex"); at != log.npos; at = log.find("Test::mutex", at + 1)) ++count;
    EXPECT_EQ(count, 2u);
}

}  // namespace
