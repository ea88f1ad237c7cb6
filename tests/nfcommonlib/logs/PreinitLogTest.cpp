#include <gmock/gmock.h>

#include "nfcommonlib/logs/PreinitLog.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

using testing::MatchesRegex;

using PreinitLogging = CTempFolderTest;

TEST_F(PreinitLogging, IsOffUntilItIsStarted) {
    EXPECT_LE(platform::SystemTimeToFileTime(GetPreinitLog().startTime),
              platform::FileTimeNow() + platform::LocalOffsetFileTime());
    PreinitLog("nowhere");
    StartPreinitLog("new/preinit.txt");
    PreinitLog("step %i\n", 1);
    const std::string time = "[0-9-]{10} [0-9:]{8}\\.[0-9]{3} ";
    EXPECT_THAT(*platform::ReadWholeFile("new/preinit.txt"),
                MatchesRegex("\r\n" + time + "\\*{26} Starting \\*{26}\r\n" + time + "Command line is: .*\r\n" + time +
                             "step 1\r\n"));
}
