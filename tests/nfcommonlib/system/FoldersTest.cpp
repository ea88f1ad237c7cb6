#include <gtest/gtest.h>

#include "nfcommonlib/system/files/ReadDirectory.h"
#include "support/TempFolder.h"

using Folders = CTempFolderTest;

TEST_F(Folders, ListsLevelByLevel) {
    ASSERT_TRUE(platform::MakeFolders("b/deep"));
    for (const char* name : {"z.log.txt", "B.txt", "a", "b/1.txt", "b/deep/0.TXT"}) {
        ASSERT_TRUE(platform::WriteWholeFile(name, "x"));
    }
    std::vector<std::string> paths;
    CReadDirectory reader;
    reader.ReadFiles(&paths, folder_, "*.*");
    const auto full = [this](const std::string& name) { return folder_ + '/' + name; };
    EXPECT_EQ(paths, (std::vector<std::string>{full("a"), full("B.txt"), full("z.log.txt"), full("b/1.txt"),
                                               full("b/deep/0.TXT")}));

    std::vector<DirectoryEntry> entries;
    reader.paths = nullptr;
    reader.patterns = {"*.txt", "?"};
    EXPECT_EQ(reader.Read(), 5);
    reader.recurse = false;
    reader.entryVector = &entries;
    EXPECT_EQ(reader.Read(), 3);
    SortFileEntries(entries, entries, CompareFileNameDescending);
    EXPECT_EQ(entries[0].findData.name, "z.log.txt");
    EXPECT_EQ(entries[2].path, full("B.txt"));
    reader.folder = "none";
    EXPECT_EQ(reader.Read(), 0);
}
