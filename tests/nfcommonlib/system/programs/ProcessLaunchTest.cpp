#include <cstdlib>
#include <filesystem>

#include <gtest/gtest.h>

#include "nfcommonlib/idle/system/ProcessOutput.h"
#include "nfcommonlib/system/machine/SystemErrors.h"
#include "platform/system/UserAccounts.h"
#include "platform/text/ErrorNumbers.h"
#include "platform/threads/Clock.h"
#include "support/TempFolder.h"

namespace {

class ProcessLaunch : public CTempFolderTest {
protected:
    // Returns its path.
    std::string MakeScript(const std::string& name, const std::string& commands) {
        const std::string path = folder_ + '/' + name;
        EXPECT_TRUE(platform::WriteWholeFile(path, "#!/bin/sh\n" + commands));
        std::filesystem::permissions(path, std::filesystem::perms(0755));
        return path;
    }
};

}  // namespace

TEST_F(ProcessLaunch, ArgumentsAndFolder) {
    ASSERT_TRUE(platform::MakeFolders("tool box"));
    CreateProcess_CaptureOutput run;
    run.path = MakeScript("tool box/my tool", "pwd; printf '%s|' \"$@\"; ls /proc/self/fd | wc -l");
    run.parameters = R"(/RUN="a b" $HOME;id "" x\"y)";
    ASSERT_TRUE(run.Run());
    // Standard input, output and errors, and the listed folder itself.
    EXPECT_EQ(run.output, folder_ + "/tool box\n/RUN=a b|$HOME;id||x\"y|4\n");

    run.quotePath = false;
    run.parameters = "anything 1 2";
    run.workingFolder = "/";
    ASSERT_TRUE(run.Run());
    EXPECT_EQ(run.output, "/\n1|2|4\n");

    CreateProcess_CaptureOutput searched;
    searched.path = "uname";
    ASSERT_TRUE(searched.Run());
    EXPECT_EQ(searched.output, "Linux\n");
    EXPECT_TRUE(searched.path.ends_with("/uname"));
}

TEST_F(ProcessLaunch, WhatIsNotStarted) {
    CreateProcessHelperInfo info;
    info.path = "no-such-program";
    EXPECT_FALSE(CreateProcessHelper(info));
    EXPECT_EQ(info.errorText, FormatSystemError(platform::kErrorFileNotFound));
    info.searchPath = true;
    info.errorText = "kept";
    EXPECT_FALSE(CreateProcessHelper(info));
    EXPECT_EQ(info.errorText, "kept");

    // Cut in the middle it would remove another folder.
    info.path = "touch";
    info.parameters = "made " + std::string(1100, 'x');
    info.workingFolder = folder_;
    EXPECT_FALSE(CreateProcessHelper(info));
    EXPECT_EQ(info.errorText, FormatSystemError(platform::kErrorNameTooLong));
    EXPECT_FALSE(platform::FileExists("made"));

    CreateProcessHelperInfo sleeper;
    sleeper.path = "sleep";
    sleeper.parameters = "60";
    sleeper.searchPath = true;
    ASSERT_TRUE(CreateProcessHelper(sleeper));
    EXPECT_TRUE(IsProcessRunning("SLEEP"));
    CreateProcessHelperInfo second;
    second.path = sleeper.path;
    second.skipIfRunning = true;
    EXPECT_FALSE(CreateProcessHelper(second));
    sleeper.process.Terminate(true);
}

TEST_F(ProcessLaunch, OutputIsWholeLimitedAndTimed) {
    CreateProcess_CaptureOutput much;
    much.path = "sh";
    much.parameters = "-c \"head -c 300000 /dev/zero; echo end >&2\"";
    ASSERT_TRUE(much.Run());
    EXPECT_EQ(much.output, std::string(300000, '\0') + "end\n");
    much.maxOutput = 1000;
    ASSERT_TRUE(much.Run());
    EXPECT_EQ(much.output.size(), 1000u);

    // What it leaves behind holds the output open.
    const platform::TickMs start = platform::TickCount();
    CreateProcess_CaptureOutput parent;
    parent.path = "sh";
    parent.parameters = "-c \"echo done; sleep 10 &\"";
    ASSERT_TRUE(parent.Run());
    EXPECT_EQ(parent.output, "done\n");

    CreateProcess_CaptureOutput silent;
    silent.path = "sleep";
    silent.parameters = "10";
    silent.timeoutMs = 100;
    EXPECT_FALSE(silent.Run());
    EXPECT_TRUE(silent.process.IsRunning());
    EXPECT_LT(platform::TickCount() - start, 9000u);
    silent.process.Terminate(true);
}

// A script in place of the system's password file.
TEST_F(ProcessLaunch, OtherUsersNeedTheirPassword) {
    if (!platform::IsAdministrator()) GTEST_SKIP() << "only the administrator may start programs for others";
    const std::string check = MakeScript("check", "[ \"$PAM_USER:$(tr -d '\\0')\" = \"nobody:right\" ]\n");
    ASSERT_TRUE(platform::MakeFolders("rules") &&
                platform::WriteWholeFile("rules/corvex", "auth required pam_exec.so quiet expose_authtok " + check +
                                                             "\naccount required pam_permit.so\n"));
    platform::SetLoginRulesFolder(folder_ + "/rules");

    CreateProcess_CaptureOutput run;
    run.path = "sh";
    run.parameters = "-c \"id -un; id -G; echo $USER $SECRET\"";
    run.workingFolder = "/";
    run.userName = "nobody";
    run.password = "wrong";
    setenv("SECRET", "leaked", 1);
    EXPECT_FALSE(run.Run());
    EXPECT_EQ(run.errorText, FormatSystemError(platform::kErrorLogonFailure));
    run.password = "right";
    EXPECT_TRUE(run.Run());
    EXPECT_EQ(run.output, "nobody\n65534\nnobody\n");
    unsetenv("SECRET");
    platform::SetLoginRulesFolder("");
}
