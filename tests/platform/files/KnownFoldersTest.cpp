#include <cstdlib>

#include "platform/files/KnownFolders.h"
#include "support/TempFolder.h"

using KnownFolderNames = CTempFolderTest;

TEST_F(KnownFolderNames, TheDesktopHasTheNameThatItsUserSees) {
    setenv("XDG_CONFIG_HOME", folder_.c_str(), 1);
    const std::string usual = platform::GetKnownFolders().desktop;
    EXPECT_TRUE(usual.ends_with("/Desktop"));
    EXPECT_TRUE(
        platform::WriteWholeFile("user-dirs.dirs", "# XDG_DESKTOP_DIR=\"/x\"\nXDG_DESKTOP_DIR=\"$HOME/Bureau\"\n"));
    EXPECT_EQ(platform::GetKnownFolders().desktop, usual.substr(0, usual.rfind('/')) + "/Bureau");
    unsetenv("XDG_CONFIG_HOME");
}
