#include <sys/stat.h>

#include "platform/files/FileRights.h"
#include "support/TempFolder.h"

namespace {

using FileRights = CTempFolderTest;

TEST_F(FileRights, PrivateFilesStayPrivate) {
    const std::string path = folder_ + "/secret";
    struct stat info = {};
    ASSERT_TRUE(platform::MakePrivateFile(path));
    ASSERT_TRUE(platform::WriteWholeFile(path, "x"));
    ASSERT_EQ(stat(path.c_str(), &info), 0);
    EXPECT_EQ(info.st_mode & 0777, 0600U);
    ASSERT_TRUE(platform::MakePrivateFile(path));
    EXPECT_EQ(platform::ReadWholeFile(path), "x");
    EXPECT_FALSE(platform::MakePrivateFile(folder_ + "/missing/secret"));
}

}  // namespace
