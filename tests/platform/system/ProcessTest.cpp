#include <fcntl.h>
#include <gtest/gtest.h>
#include <unistd.h>

#include "platform/system/Process.h"
#include "platform/text/ErrorNumbers.h"
#include "support/TempFolder.h"

using namespace platform;

namespace {

using Process = CTempFolderTest;

std::string RunAndRead(const ProcessStart& start) {
    CProcess process;
    EXPECT_TRUE(process.Start(start));
    std::string out, piece;
    while (process.ReadOutput(piece, 5000)) out += piece;
    EXPECT_EQ(process.Wait(5000), 0);
    return out;
}

}  // namespace

TEST_F(Process, ArgumentsFolderAndEnvironmentArriveAsGiven) {
    ASSERT_TRUE(MakeFolders("d:\\work"));
    ProcessStart start{.arguments = {"sh", "-c", "printf '%s|' \"$PWD\" \"$NAME\" \"$@\"; echo err >&2", "sh", "a b",
                                     "$HOME;`id`\"'", "", "\xE9"},
                       .workingFolder = "d:\\work",
                       .environment = {"NAME=x y"},
                       .captureOutput = true};
    EXPECT_EQ(RunAndRead(start), folder_ + "/drive_d/work|x y|a b|$HOME;`id`\"'||\u00E9|err\n");
}

TEST_F(Process, NothingIsInherited) {
    const int fd = open("/dev/null", O_RDONLY);  // as a library without care would
    const ProcessStart start{.arguments = {"ls", "/proc/self/fd"}, .captureOutput = true};
    // The last one is the listed folder itself.
    EXPECT_EQ(RunAndRead(start), "0\n1\n2\n3\n");
    close(fd);
}

TEST_F(Process, EndsAreReportedAndReaped) {
    CProcess process;
    EXPECT_FALSE(process.Start({.arguments = {"no-such-program"}}));
    EXPECT_EQ(LastError(), kErrorFileNotFound);
    ASSERT_TRUE(process.Start({.arguments = {"sh", "-c", "exit 99"}}));
    EXPECT_EQ(process.Wait(), 99);

    ASSERT_TRUE(process.Start({.arguments = {"sleep", "60"}}));
    const uint32_t id = process.GetId();
    EXPECT_FALSE(process.Wait(0));
    EXPECT_TRUE(process.IsRunning() && IsProcessRunning(id));
    bool isListed = false;
    for (const ProcessInfo& info : ListProcesses()) {
        isListed = isListed || (info.id == id && info.parentId == CurrentProcessId() && info.name == "sleep");
    }
    EXPECT_TRUE(isListed);
    process.Terminate(false);
    EXPECT_EQ(process.Wait(5000), 128 + 15);

    {
        CProcess forgotten;
        ASSERT_TRUE(forgotten.Start({.arguments = {"true"}}));
        process = std::move(forgotten);
    }
    const std::string entry = "/proc/" + std::to_string(process.GetId());
    process = CProcess();
    for (int i = 0; i < 500 && FolderExists(entry); ++i) usleep(10'000);
    EXPECT_FALSE(FolderExists(entry)) << "not reaped";
}
