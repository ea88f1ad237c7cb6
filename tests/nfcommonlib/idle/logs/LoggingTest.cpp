#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "nfcommonlib/idle/logs/LogThread.h"
#include "nfcommonlib/idle/logs/Logging.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

namespace {

using testing::MatchesRegex;

class Logging : public CTempFolderTest {};

std::string printed;

TEST_F(Logging, AppendsLinesAndEchoesThem) {
    CLogging log;
    log.DeleteFile();
    log.echoDebug = true;
    printed.clear();
    SetDebugPrintCallback([](const char* text, int) { printed += text; });
    log.LogLine("only %s", "echoed");
    log.SetPath("start.log");
    log.LogLine("%s: %s", "a", "b");
    log.Write("half ");
    SetDebugPrintCallback(nullptr);
    log.LogLine("line");
    const std::string time = "[0-9-]{10} [0-9:]{8}\\.[0-9]{3} ";
    EXPECT_EQ(printed, "only echoed\na: b\nhalf \n");
    EXPECT_THAT(*platform::ReadWholeFile("start.log"), MatchesRegex(time + "a: b\r\nhalf " + time + "line\r\n"));
    log.DeleteFile();
    EXPECT_FALSE(platform::FileExists("start.log"));
}

TEST_F(Logging, ThreadWritesWhatItIsGiven) {
    std::string text;
    for (int i = 0; i < 8000; ++i) text += std::to_string(10000 + i);
    {
        CLogThread log;
        log.Start("thread.log");
        EXPECT_EQ(CLogThread::GetActiveCount(), 1);
        EXPECT_EQ(log.GetFifo().Put(text.data(), 40000), 40000);
    }
    EXPECT_EQ(CLogThread::GetActiveCount(), 0);
    EXPECT_TRUE(platform::ReadWholeFile("thread.log") == text);
}

}  // namespace
