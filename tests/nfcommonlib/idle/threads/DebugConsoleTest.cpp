#include "nfcommonlib/idle/threads/DebugConsole.h"
#include "nfcommonlib/threads/DebugPrintf.h"
#include "support/TempFolder.h"

using DebugConsole = CTempFolderTest;

TEST_F(DebugConsole, ASecondLogFileEndsTheFirst) {
    StartConsoleLogFile("first.txt");
    DebugPrintf("one\n");
    StartConsoleLogFile("second.txt");
    StopConsoleLogFile();
    DebugPrintf("to nobody\n");
    const std::string started = "----------------- Console logging started --------------\r\n";
    const std::string stopped = "----------------- Console logging stopped --------------\r\n";
    EXPECT_EQ(platform::ReadWholeFile("first.txt"), started + "one\r\n" + stopped);
    EXPECT_EQ(platform::ReadWholeFile("second.txt"), started + stopped);
}
