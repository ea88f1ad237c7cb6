#include <algorithm>

#include <gmock/gmock.h>

#include "platform/idle/FolderWatch.h"
#include "support/TempFolder.h"

using namespace platform;
using testing::Contains;
using testing::ElementsAre;

namespace {

class FolderWatch : public CTempFolderTest {
protected:
    // "kind name" of everything up to the change that is waited for.
    std::vector<std::string> ChangesUntil(const std::string& last) {
        std::vector<std::string> out;
        while (changed_.Wait(5000)) {
            for (const FolderChange& change : watch_.TakeChanges()) {
                out.push_back(std::to_string(static_cast<int>(change.kind)) + " " + change.name);
            }
            if (std::find(out.begin(), out.end(), last) != out.end()) break;
        }
        return out;
    }

    CEvent changed_;
    CFolderWatch watch_;
};

}  // namespace

TEST_F(FolderWatch, ReportsNamesAndRenames) {
    ASSERT_TRUE(MakeFolders("w/Sub") && MakeFolders("other") && WriteWholeFile("w/a", "1"));
    ASSERT_TRUE(watch_.Start("W", true, changed_, kWatchFileNames));
    CFile file;
    ASSERT_TRUE(file.Open("w/sub/new", CFile::Mode::Write) && file.Write("1"));
    ASSERT_TRUE(RenameFile("w/sub/new", "w/b", false) && RenameFile("w/a", "other/a", false));
    ASSERT_TRUE(WriteWholeFile("w/b", "2") && DeleteFile("w/b"));
    EXPECT_THAT(ChangesUntil("2 b"), ElementsAre("1 Sub/new", "4 Sub/new", "5 b", "2 a", "3 b", "2 b"));
}

TEST_F(FolderWatch, NewFoldersAreWatchedToo) {
    ASSERT_TRUE(watch_.Start("", true, changed_));
    ASSERT_TRUE(MakeFolders("x/y"));
    EXPECT_THAT(ChangesUntil("1 x/y"), Contains("1 x/y"));
    ASSERT_TRUE(WriteWholeFile("x/y/f", "1"));
    EXPECT_THAT(ChangesUntil("3 x/y/f"), Contains("3 x/y/f"));
    EXPECT_FALSE(watch_.Start("none", false, changed_));
}

TEST_F(FolderWatch, GoesOnWhenItsFolderWasTakenAwayAndMadeAgain) {
    ASSERT_TRUE(MakeFolders("w"));
    ASSERT_TRUE(watch_.Start("w", false, changed_));
    ASSERT_TRUE(RemoveFolder("w") && MakeFolders("w"));
    EXPECT_THAT(ChangesUntil("6 "), Contains("6 "));
    ASSERT_TRUE(WriteWholeFile("w/f", "1"));
    EXPECT_THAT(ChangesUntil("3 f"), Contains("3 f"));
}
