#include <csignal>
#include <cstdlib>
#include <stdexcept>
#include <thread>

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <unistd.h>

#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrInstance.h"
#include "nfcommonlib/threads/Body.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/files/File.h"
#include "platform/system/Process.h"
#include "platform/text/Format.h"
#include "support/WaitUntil.h"

namespace {

using testing::AllOf;
using testing::ContainsRegex;
using testing::ExitedWithCode;
using testing::HasSubstr;
using testing::KilledBySignal;

constexpr const char* kFolderVariable = "CORVEX_CRASH_FOLDER";

// Each crash happens in a program of its own: the test program starts itself anew and runs the one test up to there.
class CrashReport : public testing::Test {
protected:
    CrashReport() {
        GTEST_FLAG_SET(death_test_style, "threadsafe");
        const char* const folder = std::getenv(kFolderVariable);
        isCrashingProgram_ = folder != nullptr;
        folder_ = isCrashingProgram_
                      ? folder
                      : platform::TempFolder() + "/corvex-crash." + std::to_string(platform::CurrentProcessId());
        setenv(kFolderVariable, folder_.c_str(), 1);
        EXPECT_TRUE(platform::MakeFolders(folder_));
        settings.reportBase = folder_ + "/corvex";
        settings.openReport = false;
    }
    ~CrashReport() override {
        if (isCrashingProgram_) return;
        unsetenv(kFolderVariable);
        EXPECT_TRUE(platform::RemoveFolderTree(folder_));
    }

    std::vector<std::string> ListFiles(const std::string& extension) {
        std::vector<std::string> out;
        for (const auto& file : platform::ListFolder(folder_)) {
            if (file.name.ends_with(extension)) out.push_back(folder_ + "/" + file.name);
        }
        return out;
    }

    // The text of the one report, which is removed.
    std::string TakeReport() {
        const auto files = ListFiles(".txt");
        if (files.size() != 1) return std::to_string(files.size()) + " reports";
        const std::string text = platform::ReadWholeFile(files[0]).value_or("");
        EXPECT_TRUE(platform::DeleteFile(files[0]));
        return text;
    }

    std::string folder_;
    bool isCrashingProgram_;
    CrashReportSettings settings;
};

void RunAsThread(void (*body)(CSimpleThread&)) {
    CBody handler(body);
    CSimpleThread thread("Test::thread", &handler);
    thread.Start();
    thread.Stop();
}

// Not null, which a sanitizer would notice before the fault.
int* volatile nowhere = reinterpret_cast<int*>(16);

__attribute__((noinline)) void TouchNowhere() {
    *nowhere = 1;
}

__attribute__((noinline)) void WaitQuietly(CSimpleThread& thread) {
    while (thread.WaitForStop(60'000)) {
    }
}

__attribute__((noinline)) int Recurse(int depth) {
    volatile char room[1000];
    room[depth % 1000] = 1;
    return depth < 0 ? 0 : Recurse(depth + 1) + room[0];
}

TEST_F(CrashReport, NamesThePlaceAndShowsAllThreads) {
    const auto crash = [this] {
        SetCrashReportSettings(settings);
        CBody quiet(WaitQuietly);
        CSimpleThread bystander("Test::bystander", &quiet);
        bystander.Start();
        RunAsThread([](CSimpleThread&) {
            SetThreadActivity("touching nowhere");
            TouchNowhere();
        });
    };
    EXPECT_EXIT(crash(), ExitedWithCode(255), "");

    const auto dumps = ListFiles(".dmp");
    ASSERT_EQ(dumps.size(), 1u);
    const std::string base = platform::FormatText("%s/corvex", folder_.c_str());
    const std::string name = dumps[0].substr(0, dumps[0].size() - 4);
    EXPECT_THAT(
        TakeReport(),
        AllOf(ContainsRegex("^[0-9]{4}/[0-9/]{5} [0-9:]{8}\r\n\r\nPlease forward these two files to the author:\r\n" +
                            name + ".txt\r\n" + name + ".dmp\r\n\r\n" + base +
                            " caused an Access Violation \\(0xc0000005\\) \r\n"
                            "in module nfcommonlib_tests at [0-9a-f]{4}:[0-9a-f]{16}\\.\r\n\r\n"
                            "Exception handler called in Test::thread\\.\r\n"
                            "Fine debug text: touching nowhere\\.\r\nCommand Line: "),
              ContainsRegex("run by [a-z].*\\.\r\nOperating system:  .*\\.\r\n[0-9]+ processor"),
              ContainsRegex("\n[1-9][0-9]* MBytes physical memory\\.\r\n"),
              ContainsRegex(
                  "\nModule 1\r\n/.*/nfcommonlib_tests\r\nImage Base: 0x[0-9a-f]{16}  Image Size: 0x[0-9a-f]+\r\n"
                  "Build ID:   [0-9a-f]{40}\r\nVersion Information:\r\n(.*\r\n){2}"
                  "   FileDesc:   Test program\r\n.*\r\n   ProdVer:    4\\.2\\.0\\.0\r\n"),
              ContainsRegex("\nModule [0-9]+\r\n/.*/libc\\.so\\.6\r\n"),
              HasSubstr("\r\n\r\n===== [end of CRASH.TXT] =====\r\n")));

    platform::CProcess debugger;
    ASSERT_TRUE(debugger.Start(
        {.arguments = {"gdb", "-nx", "-batch", "-ex", "thread apply all bt", platform::ProgramPath(), dumps[0]},
         .captureOutput = true}));
    std::string backtrace;
    for (std::string piece; debugger.ReadOutput(piece, 20000);) backtrace += piece;
    EXPECT_THAT(backtrace, AllOf(ContainsRegex("#0  [^\n]*TouchNowhere"), ContainsRegex("in [^\n]*WaitQuietly"),
                                 ContainsRegex("in main ")));
}

TEST_F(CrashReport, KnowsWhatHappened) {
    struct Case {
        void (*crash)();
        const char* expected;
    };
    const Case cases[] = {
        {[] { RunAsThread([](CSimpleThread&) { Recurse(0); }); },
         "caused a Stack Overflow \\(0xc00000fd\\)(.|\n)*called in Test::thread\\."},
        {[] { std::raise(SIGFPE); }, "caused a Float Invalid Operation (.|\n)*called in WinMain\\."},
        {[] { std::thread([] { throw std::runtime_error("broken"); }).join(); },
         "caused a Microsoft C\\+\\+ Exception \\(0xe06d7363\\)(.|\n)*Fine debug text: broken\\."},
        {[] { std::abort(); }, "caused an Unknown exception type \\(0xc0000409\\)"},
    };
    for (const Case& test : cases) {
        const auto crash = [&] {
            SetCrashReportSettings(settings);
            test.crash();
        };
        EXPECT_EXIT(crash(), ExitedWithCode(255), "") << test.expected;
        EXPECT_THAT(TakeReport(), ContainsRegex(test.expected));
    }
}

TEST_F(CrashReport, StartsTheProgramAgainEvenWithoutAReport) {
    const auto crash = [this] {
        settings.reportBase = folder_ + "/missing/corvex";
        settings.restartProgram = platform::FindProgram("touch");
        settings.restartCommandLine = "touch \"" + folder_ + "/new start\" " + folder_ + "/second";
        SetCrashReportSettings(settings);
        TouchNowhere();
    };
    EXPECT_EXIT(crash(), ExitedWithCode(255), "Error creating exception report");
    EXPECT_TRUE(WaitUntil([this] { return platform::FileExists(folder_ + "/second"); }));
    EXPECT_TRUE(platform::FileExists(folder_ + "/new start"));
}

TEST_F(CrashReport, LeavesTheEndToTheSystem) {
    const auto crash = [this] {
        std::signal(SIGSEGV, SIG_DFL);  // a sanitizer has its own
        settings.terminateAfterReport = false;
        SetCrashReportSettings(settings);
        TouchNowhere();
    };
    EXPECT_EXIT(crash(), KilledBySignal(SIGSEGV), "");
    EXPECT_THAT(TakeReport(), HasSubstr("an Access Violation"));
}

// The worst place for a crash: the log thread holds the locks that telling the logs needs. Its file is a pipe that
// nobody reads.
TEST_F(CrashReport, DoesNotWaitForALogThatCrashed) {
    const auto crash = [this] {
        SetCrashReportSettings(settings);
        CLogMgrConfig config;
        config.logs.push_back({.name = "Event"});
        config.folder = folder_;
        config.periodMs = 1;
        const platform::SystemTime today = platform::LocalTimeNow();
        const std::string logFolder = folder_ + "/Event logs";
        EXPECT_TRUE(platform::MakeFolders(logFolder));
        mkfifo(platform::FormatText("%s/Event_%04i-%02i-%02i.log.txt", logFolder.c_str(), today.year, today.month,
                                    today.day)
                   .c_str(),
               0600);
        CLogMgr manager;
        SetGlobalLogMgr(&manager);
        manager.Configure(config);
        manager.GetInstance("Event")->Logf(kLogInfo, "never written");
        manager.Wake();
        platform::SleepMs(50);
        for (const platform::ThreadInfo& thread : platform::ListProcessThreads()) {
            if (thread.name == "CLogMgr::thread") syscall(SYS_tgkill, getpid(), thread.id, SIGSEGV);
        }
        platform::SleepMs(20000);
    };
    EXPECT_EXIT(crash(), ExitedWithCode(255), "");
    EXPECT_THAT(TakeReport(), HasSubstr("called in CLogMgr::thread."));
    EXPECT_EQ(ListFiles(".dmp").size(), 1u);
}

TEST_F(CrashReport, AnExceptionInAThreadIsReportedAndTheProgramGoesOn) {
    const auto run = [this] {
        CLogMgrConfig config;
        config.logs.push_back({.name = "Event"});
        config.folder = folder_;
        CLogMgr manager;
        SetGlobalLogMgr(&manager);
        manager.Configure(config);
        manager.GetInstance("Event")->Logf(kLogInfo, "started");
        SetCrashReportSettings(settings);
        const auto fail = [](CSimpleThread&) {
            SetThreadActivity("reading");
            throw std::runtime_error("broken");
        };
        for (int i = 0; i < 9; ++i) RunAsThread(fail);
        manager.Shutdown();
        SetGlobalLogMgr(nullptr);
        platform::EndProcess(7);
    };
    EXPECT_EXIT(run(), ExitedWithCode(7), "");
    const auto reports = ListFiles(".txt");  // one for each second
    ASSERT_FALSE(reports.empty());
    EXPECT_THAT(platform::ReadWholeFile(reports[0]).value_or(""),
                ContainsRegex("called in Test::thread\\.\r\nFine debug text: reading: broken\\."));
    EXPECT_TRUE(ListFiles(".dmp").empty());
    const auto logs = platform::ListFolder(folder_ + "/Event logs");
    ASSERT_EQ(logs.size(), 1u);
    const std::string log = platform::ReadWholeFile(folder_ + "/Event logs/" + logs[0].name).value_or("");
    const auto count = [&log](const std::string& text) {
        int found = 0;
        for (size_t at = log.find(text); at != log.npos; at = log.find(text, at + 1)) ++found;
        return found;
    };
    EXPECT_EQ(count("CRASH: 2"), 8) << log;
    EXPECT_EQ(count("Exception in Test::thread: reading: broken"), 9) << log;
}

TEST_F(CrashReport, KeepsTheNewestFiles) {
    const auto prune = [this] {
        for (int day = 10; day < 22; ++day) {
            for (const char* const kind : {"txt", "dmp"}) {
                const std::string path =
                    platform::FormatText("%s/corvex_crash_2024-03-%02i_14-05-09.%s", folder_.c_str(), day, kind);
                EXPECT_TRUE(platform::WriteWholeFile(path, ""));
            }
        }
        EXPECT_TRUE(platform::WriteWholeFile(folder_ + "/other_crash_2020-01-01_00-00-00.txt", ""));
        SetCrashReportSettings(settings);
        PruneCrashFiles(8);
        platform::EndProcess(0);
    };
    EXPECT_EXIT(prune(), ExitedWithCode(0), "");
    EXPECT_EQ(ListFiles(".txt").size(), 9u);
    const auto dumps = ListFiles(".dmp");
    ASSERT_EQ(dumps.size(), 8u);
    EXPECT_THAT(dumps.front(), HasSubstr("03-14"));
}

}  // namespace
