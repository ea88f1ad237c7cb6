#include <algorithm>
#include <csignal>
#include <stdexcept>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/logs/CrashReport.h"
#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/threads/SimpleThread.h"
#include "platform/File.h"
#include "platform/Process.h"
#include "platform/TempFolder.h"

namespace {

using testing::ContainsRegex;
using testing::ExitedWithCode;
using testing::HasSubstr;

// The crashes happen in programs of their own, which start this one anew and run the one test up to its crash.
class CrashReport : public CTempFolderTest {
protected:
    CrashReport() {
        GTEST_FLAG_SET(death_test_style, "threadsafe");
        // The crashing program has another folder of its own.
        const char* const folder = std::getenv("CORVEX_CRASH_FOLDER");
        reports_ = folder ? folder : folder_ + "/dump.d";
        setenv("CORVEX_CRASH_FOLDER", reports_.c_str(), 0);
        EXPECT_TRUE(platform::MakeFolders(reports_));
        settings.reportBase = reports_ + "/corvex";
        settings.openReport = false;
    }
    ~CrashReport() override { unsetenv("CORVEX_CRASH_FOLDER"); }

    std::string ReadReport() {
        for (const auto& file : platform::ListFolder(reports_)) {
            if (file.name.ends_with(".txt")) return platform::ReadWholeFile(reports_ + "/" + file.name).value_or("");
        }
        return "";
    }

    std::string RunDebugger() {
        for (const auto& file : platform::ListFolder(reports_)) {
            if (!file.name.ends_with(".dmp")) continue;
            platform::CProcess debugger;
            EXPECT_TRUE(debugger.Start({.arguments = {"gdb", "-nx", "-batch", "-ex", "thread apply all bt",
                                                      platform::ProgramPath(), reports_ + "/" + file.name},
                                        .captureOutput = true}));
            std::string all, piece;
            while (debugger.ReadOutput(piece, 20000)) all += piece;
            return all;
        }
        return "no dump";
    }

    std::string reports_;
    CrashReportSettings settings;
};

class CBody : public CSimpleThreadHandler {
public:
    explicit CBody(void (*body)(CSimpleThread&)) : body_(body) {}
    void ThreadProc(CSimpleThread& thread) override { body_(thread); }

private:
    void (*const body_)(CSimpleThread&);
};

int* volatile nowhere = nullptr;

__attribute__((noinline)) void TouchNowhere() {
    *nowhere = 1;
}

__attribute__((noinline)) void WaitQuietly(CSimpleThread& thread) {
    while (thread.WaitForStop(60'000)) {
    }
}

TEST_F(CrashReport, NamesThePlaceAndShowsAllThreads) {
    const auto crash = [this] {
        SetCrashReportSettings(settings);
        CBody quiet(WaitQuietly);
        CSimpleThread bystander("Test::bystander", &quiet);
        bystander.Start();
        CBody broken([](CSimpleThread&) {
            SetThreadActivity("touching nowhere");
            TouchNowhere();
        });
        CSimpleThread thread("Test::thread", &broken);
        thread.Start();
        thread.Stop();
    };
    EXPECT_EXIT(crash(), ExitedWithCode(255), "");
    EXPECT_THAT(ReadReport(),
                ContainsRegex("^[0-9/]+ [0-9:]+\r\n\r\nPlease forward these two files to the author:\r\n"
                              ".*dump\\.d/corvex_crash_[0-9_-]+\\.txt\r\n.*dump\\.d/corvex_crash_[0-9_-]+\\.dmp\r\n\r\n"
                              ".*/corvex caused an Access Violation \\(0xc0000005\\) \r\n"
                              "in module nfcommonlib_tests at 0033:[0-9a-f]{16}\\.\r\n\r\n"
                              "Exception handler called in Test::thread\\.\r\nFine debug text: touching nowhere\\.\r\n"
                              "Command Line: .*\\.\r\n"
                              "Error occurred at .*\\.\r\n.*, run by [a-z].*\\.\r\nOperating system:  .*\\.\r\n"));
    const std::string backtrace = RunDebugger();
    EXPECT_THAT(backtrace, ContainsRegex("#0 .*TouchNowhere"));
    EXPECT_THAT(backtrace, ContainsRegex("in .*WaitQuietly"));
    EXPECT_THAT(backtrace, ContainsRegex("in main "));
}

}  // namespace
