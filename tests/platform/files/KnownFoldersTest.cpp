#include <cstdlib>

#include "platform/files/KnownFolders.h"
#include "support/TempFolder.h"

using KnownFolderNames = CTempFolderTest;

TEST_F(KnownFolderNames, TheyHaveTheNamesThatTheirUserSees) {
    setenv("XDG_CONFIG_HOME", folder_.c_str(), 1);
    const platform::KnownFolders usual = platform::GetKnownFolders();
    EXPECT_TRUE(usual.desktop.ends_with("/Desktop") && usual.documents.ends_with("/Documents"));
    EXPECT_TRUE(platform::WriteWholeFile("user-dirs.dirs",
                                         "# XDG_DESKTOP_DIR=\"/x\"\nXDG_DESKTOP_DIR=\"$HOME/Bureau\"\n"
                                         "XDG_DOCUMENTS_DIR=\"/data/Dokumente\"\n"));
    const platform::KnownFolders folders = platform::GetKnownFolders();
    EXPECT_EQ(folders.desktop, usual.desktop.substr(0, usual.desktop.rfind('/')) + "/Bureau");
    EXPECT_EQ(folders.documents, "/data/Dokumente");
    unsetenv("XDG_CONFIG_HOME");
}
