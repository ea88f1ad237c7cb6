#include "nfcommonlib/system/files/RotateFiles.h"
#include "platform/files/File.h"
#include "support/TempFolder.h"

namespace {

class Rotation : public CTempFolderTest {
protected:
    static bool Write(const std::string& name, const std::string& text) { return platform::WriteWholeFile(name, text); }
    static std::string Read(const std::string& name) { return platform::ReadWholeFile(name).value_or("none"); }
};

TEST_F(Rotation, KeepsNumberedCopies) {
    for (int i = 1; i <= 5; ++i) {
        EXPECT_TRUE(Write("new", std::to_string(i)));
        EXPECT_TRUE(RotateFiles("log.txt", "new", 3, false));
    }
    EXPECT_EQ(Read("log.txt") + Read("log.001") + Read("log.002") + Read("log.003"), "5432");
    EXPECT_EQ(platform::ListFolder(folder_).size(), 4u);
    EXPECT_TRUE(Write("new", "6"));
    EXPECT_TRUE(RotateFiles("log.txt", "new", 3, true));
    EXPECT_EQ(Read("log.txt"), "6");
    EXPECT_EQ(platform::ListFolder(folder_).size(), 1u);
}

}  // namespace
