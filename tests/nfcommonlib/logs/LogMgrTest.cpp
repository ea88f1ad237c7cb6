#include <algorithm>
#include <limits>
#include <regex>
#include <thread>

#include <gtest/gtest.h>

#include "nfcommonlib/logs/LogMgr.h"
#include "nfcommonlib/logs/LogMgrInstance.h"
#include "nfcommonlib/logs/LogThrottle.h"
#include "nfcommonlib/net/WhitelistGate.h"
#include "nfcommonlib/text/StringHelpers.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"
#include "support/WaitUntil.h"

namespace {

constexpr int64_t kDay = int64_t{24 * 3600} * 10'000'000;

class LogMgr : public CTempFolderTest {
protected:
    LogMgr() { config.programName = "Corvex"; }
    ~LogMgr() override {
        manager.Shutdown();
        platform::SetCalendarOffsetForTest(0);
        platform::SetTickOffsetForTest(0);
    }

    CLogMgrSettings& AddLog(const std::string& name) {
        config.logs.push_back({});
        config.logs.back().name = name;
        return config.logs.back();
    }

    // Without the writer's thread: the test flushes.
    void Start() {
        config.folder = folder_;
        manager.Configure(config);
        manager.StopThread();
        client.SetLogMgr(&manager, config.logs.front().name);
    }

    std::string ReadAll(const std::string& logFolder) {
        manager.Flush();
        std::string text;
        for (const auto& file : platform::ListFolder(folder_ + "/" + logFolder)) {
            text += platform::ReadWholeFile(folder_ + "/" + logFolder + "/" + file.name).value_or("");
        }
        return text;
    }

    CLogMgrConfig config;
    CLogMgr manager;
    CLogMgrClient client;
};

TEST_F(LogMgr, ASenderThatIsRefusedLeavesAFewLines) {
    AddLog("Event");
    Start();
    SetGlobalLogMgr(&manager);
    CWhitelistGate gate("UECP");
    for (int i = 0; i < 1000; ++i) EXPECT_FALSE(gate.Admit(0x0A000007));
    SetGlobalLogMgr(nullptr);
    const std::string text = ReadAll("Event logs");
    EXPECT_TRUE(std::regex_search(text, std::regex("UECP: 10.0.0.7 refused.*http_whitelist"))) << text;
    EXPECT_LT(std::ranges::count(text, '\n'), 20);
}

TEST_F(LogMgr, WritesLinesWithTimeAndLevel) {
    AddLog("Audio I/O");
    Start();
    client.Log(kLogInfo, "a\nb\n");
    client.Log(kLogContinuation, "more");
    client.Log(12, "%s", std::string(600, 'x').c_str());
    const std::string time = "\\d\\d:\\d\\d:\\d\\d\\.\\d{3} ";
    const std::string expected = "// \\d{4}-\\d\\d-\\d\\d Corvex Audio I/O log\r\n" + time +
                                 "INFO -+ Startup - CLogMgrInstance::Init\\(\\) -+\r\n" + time +
                                 "INFO a\r\n {18}b\r\n {18}more\r\n" + time + "N/A  x{511}\r\n";
    EXPECT_TRUE(std::regex_match(ReadAll("Audio_I-O logs"), std::regex(expected))) << ReadAll("Audio_I-O logs");
}

TEST_F(LogMgr, KeepsItsLimitsOverWeeks) {
    CLogMgrSettings& log = AddLog("Event");
    log.keepDays = 3;
    log.maxFileBytes = 20000;
    log.fifoBytes = 1 << 20;
    config.maxTotalMiB = 1;
    config.cleanupAfterMiB = 0;
    config.periodMs = 1;
    config.folder = folder_;
    manager.Configure(config);
    client.SetLogMgr(&manager, "EVENT");
    for (int day = 0; day < 14; ++day) {
        platform::SetCalendarOffsetForTest(day * kDay);
        for (int i = 0; i < 1500; ++i) {
            client.Log(kLogInfo, "%s", std::string(200, 'e').c_str());
            if (i % 100 == 99) manager.Flush();
        }
    }
    manager.StopThread();
    manager.StartThread(folder_);
    EXPECT_TRUE(WaitUntil([&] {
        manager.Wake();
        uint64_t total = 0;
        for (const auto& file : platform::ListFolder(folder_ + "/Event logs")) total += file.size;
        return total <= 1u << 20;
    }));
    const auto files = platform::ListFolder(folder_ + "/Event logs");
    ASSERT_FALSE(files.empty());
    for (const auto& file : files) EXPECT_LT(file.size, 20000u + 100 * 230u) << file.name;
    const platform::SystemTime today = platform::LocalTimeNow();
    EXPECT_TRUE(
        files.back().name.starts_with(FormatString("Event_%04i-%02i-%02i", today.year, today.month, today.day)));
}

TEST_F(LogMgr, AClockThatJumpsAheadLeavesTheStartAndTheFilesOfTheLastDays) {
    AddLog("Event").keepDays = 3;
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/Event logs"));
    const auto nameOf = [&](int day) { return folder_ + FormatString("/Event logs/Event_2024-03-%02i.log.txt", day); };
    for (int day = 1; day <= 9; ++day) ASSERT_TRUE(platform::WriteWholeFile(nameOf(day), "x"));
    config.periodMs = 1;
    config.cleanupAfterMiB = 0;  // at each flush: on a busy machine the first may come before the lines below
    Start();
    platform::SetCalendarOffsetForTest(-20 * 365 * kDay);
    client.Log(kLogInfo, "the clock is not set yet");
    platform::SetCalendarOffsetForTest(0);
    client.Log(kLogInfo, "years later");
    manager.Flush();
    manager.StartThread(folder_);
    EXPECT_TRUE(WaitUntil([&] {
        manager.Wake();
        return !platform::GetFileInfo(nameOf(6));
    }));
    for (const int day : {7, 8, 9}) EXPECT_TRUE(platform::GetFileInfo(nameOf(day))) << day;
    EXPECT_NE(ReadAll("Event logs").find("the clock is not set yet"), std::string::npos);
}

TEST_F(LogMgr, DropsADaysOldestPiecesFirst) {
    AddLog("Event").maxTotalMiB = 1;
    const platform::SystemTime today = platform::LocalTimeNow();
    const std::string day =
        folder_ + FormatString("/Event logs/Event_%04i-%02i-%02i_#", today.year, today.month, today.day);
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/Event logs"));
    for (const char* const number : {"100", "99", "11"}) {
        ASSERT_TRUE(platform::WriteWholeFile(day + number + ".log.txt", std::string(500'000, 'x')));
    }
    config.periodMs = 1;
    Start();
    manager.StartThread(folder_);
    EXPECT_TRUE(WaitUntil([&] {
        manager.Wake();
        return !platform::GetFileInfo(day + "11.log.txt");
    }));
    EXPECT_TRUE(platform::GetFileInfo(day + "99.log.txt"));
    EXPECT_TRUE(platform::GetFileInfo(day + "100.log.txt"));
}

TEST_F(LogMgr, KeepsLinesOfManyWritersWhole) {
    AddLog("Event").fifoBytes = 1 << 20;
    Start();
    std::vector<std::thread> writers;
    for (int writer = 0; writer < 8; ++writer) {
        writers.emplace_back([this, writer] {
            for (int i = 0; i < 500; ++i) client.Log(kLogInfo, "<%i:%i %s>", writer, i, std::string(40, 'w').c_str());
        });
    }
    for (std::thread& writer : writers) writer.join();
    const std::string text = ReadAll("Event logs");
    const std::regex whole("INFO <\\d:\\d+ w{40}>\r\n");
    EXPECT_EQ(std::distance(std::sregex_iterator(text.begin(), text.end(), whole), std::sregex_iterator()), 4000);
}

TEST_F(LogMgr, TellsHowManyMessagesWereLost) {
    AddLog("Event").fifoBytes = 4096;
    Start();
    for (int i = 0; i < 100; ++i) client.Log(kLogInfo, "%s", std::string(200, 'm').c_str());
    ReadAll("Event logs");
    client.Log(kLogInfo, "after");
    const std::string text = ReadAll("Event logs");
    const std::regex report("WARN (\\d+) messages lost, the log's buffer was full\r\n");
    int lost = 0;
    for (std::sregex_iterator at(text.begin(), text.end(), report); at != std::sregex_iterator(); ++at) {
        lost += std::stoi((*at)[1]);
    }
    const std::regex kept("INFO m{200}\r\n");
    EXPECT_GT(lost, 0);
    EXPECT_EQ(lost + std::distance(std::sregex_iterator(text.begin(), text.end(), kept), {}), 100);
}

TEST_F(LogMgr, SquelchesRepeatingMessagesUntilTheSourceIsQuiet) {
    AddLog("Event");
    Start();
    CLogThrottle throttle("jitter", 5, 10000);
    for (int i = 1; i <= 8; ++i) client.LogThrottled(throttle, kLogInfo, "late %i", i);
    std::string text = ReadAll("Event logs");
    EXPECT_NE(text.find("late 5\r\n                  ...jitter messages squelched, 5 in 10000 ms.\r\n"), text.npos);
    EXPECT_EQ(text.find("late 6"), text.npos);
    manager.GetInstance("event")->Unsquelch();
    platform::SetTickOffsetForTest(10100);
    manager.GetInstance("event")->Unsquelch();
    client.LogThrottled(throttle, kLogInfo, "late 9");
    text = ReadAll("Event logs");
    EXPECT_TRUE(std::regex_search(text, std::regex("squelched, 5 in 10000 ms\\.\r\n.*INFO \\.\\.\\.jitter messages "
                                                   "unsquelched\\.\r\n.*late 9\r\n$")))
        << text;

    constexpr uint32_t kMonthMs = 2'592'000'000;
    for (int i = 1; i <= 8; ++i) client.LogThrottled(throttle, kLogInfo, "first fault");
    platform::SetTickOffsetForTest(kMonthMs);
    client.LogThrottled(throttle, kLogInfo, "second fault");
    EXPECT_NE(ReadAll("Event logs").find("second fault"), std::string::npos) << "after a quiet month";
    throttle.count = std::numeric_limits<int>::max() - 20;
    for (int i = 1; i <= 30; ++i) client.LogThrottled(throttle, kLogInfo, "without end");
    EXPECT_EQ(ReadAll("Event logs").find("without end"), std::string::npos);

    CLogThrottle limited("", 5, 10000);
    limited.maxTotal = 2;
    for (int i = 1; i <= 4; ++i) client.LogThrottled(limited, kLogInfo, "few %i", i);
    EXPECT_TRUE(ReadAll("Event logs")
                    .ends_with("few 2\r\n                  ...messages turned off, maximum count 2 reached\r\n"));
}

TEST_F(LogMgr, ThrottlesAndLogsMayGoInAnyOrder) {
    AddLog("Event");
    Start();
    CLogThrottle outlives("a", 1, 10000);
    {
        CLogThrottle goesFirst("b", 1, 10000);
        client.LogThrottled(goesFirst, kLogInfo, "x");
        client.LogThrottled(outlives, kLogInfo, "x");
    }
    manager.GetInstance("Event")->Unsquelch();
    manager.Shutdown();
}

}  // namespace
