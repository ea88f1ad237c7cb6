#include <gtest/gtest.h>

#include "nfcommonlib/idle/system/DriveFiles.h"
#include "support/TempFolder.h"

using DriveFiles = CTempFolderTest;

TEST_F(DriveFiles, SizesTimesAndFlush) {
    ASSERT_TRUE(platform::MakeFolders("E:\\now") && platform::WriteWholeFile("e:\\now\\Song.txt", "12345"));
    ASSERT_TRUE(platform::SetFileTimes("e:/now/song.txt", 133'000'000'000'000'000));
    EXPECT_EQ(GetFileSize64("E:\\NOW\\song.txt"), 5);
    EXPECT_EQ(GetFileSize64("E:\\none"), -1);
    EXPECT_EQ(GetFileWriteTime("e:\\now\\*.TXT"), 133'000'000'000'000'000);
    EXPECT_EQ(GetFileWriteTime("e:\\now\\*.wav"), 0);
    EXPECT_TRUE(FlushVolume("E:"));
    EXPECT_TRUE(FlushVolume(folder_));
    EXPECT_FALSE(FlushVolume("X"));
    EXPECT_FALSE(FlushVolume("E:\\now"));
}
