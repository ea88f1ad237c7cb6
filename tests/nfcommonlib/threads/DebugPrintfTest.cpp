#include <cstdlib>

#include <gtest/gtest.h>

#include "nfcommonlib/threads/DebugPrintf.h"
#include "platform/files/File.h"
#include "support/WaitUntil.h"

namespace {

std::string received;
int receivedLength = 0;

void Receive(const char* text, int length) {
    received += text;
    receivedLength = length;
}

TEST(DebugPrintf, CallbackGetsTheBytesAndAtMost1023) {
    DebugPrintf("to nobody\n");
    SetDebugPrintCallback(Receive);
    DebugPrintf("%s", std::string(2000, 'x').c_str());
    EXPECT_EQ(received, std::string(1023, 'x'));
    EXPECT_EQ(receivedLength, 1023);
    received.clear();
    DebugPrintLine("Sm\xF6rg\xE5sbord %i", 7);
    EXPECT_EQ(receivedLength, 14);  // in one piece with its line feed
    DebugPrintLine("%s", std::string(2000, 'x').c_str());
    SetDebugPrintCallback(nullptr);
    DebugPrintf("to nobody\n");
    EXPECT_EQ(received, "Sm\xF6rg\xE5sbord 7\n" + std::string(1022, 'x') + "\n");
}

// In processes of their own, since a console stays for good.
TEST(DebugPrintfDeathTest, ConsolesShowTheirTextsInOrder) {
    const auto print = [](auto create) {
        SetDebugPrintStdout(true);
        create("Test", 100, 100, -1, -1);
        DebugPrintf("Sm\xF6rg\xE5sbord\n");
        CreateDebugConsole("Second", 0, 0, 0, 0);
        // The console's thread writes in its own time.
        const auto written = [] { return platform::ReadWholeFile("/proc/self/fd/2").value_or(""); };
        std::_Exit(WaitUntil([&] { return written().ends_with("not created\n"); }) ? 0 : 1);
    };
    EXPECT_EXIT(print(CreateDebugConsole), testing::ExitedWithCode(0),
                "^## Console \"Test Unthreaded .[0-9]+.\" created.\n"
                "Sm\xC3\xB6rg\xC3\xA5sbord\n"
                "## Superfluous console: \"Second Unthreaded .[0-9]+.\" - not created\n$");
    EXPECT_EXIT(print(CreateThreadedDebugConsole), testing::ExitedWithCode(0),
                "^## Threaded Console \"Test Threaded .[0-9]+.\" created.\n"
                "Sm\xC3\xB6rg\xC3\xA5sbord\n"
                "## Superfluous console: \"Second Threaded .[0-9]+.\" - not created\n$");
}

}  // namespace
