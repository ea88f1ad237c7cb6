#include <filesystem>

#include "platform/files/ForeignFile.h"
#include "support/TempFolder.h"

namespace {

using ForeignFile = CTempFolderTest;

TEST_F(ForeignFile, OthersUseOnlyDrivesAndWhatTheOwnerHasLinkedThere) {
    const std::string home = folder_ + "/home", music = folder_ + "/music", link = home + "/drive_d/archive";
    ASSERT_TRUE(platform::MakeFolders(home + "/log") && platform::MakeFolders(music + "/jazz"));
    platform::SetHomeFolder(home);
    EXPECT_TRUE(platform::IsOpenToOthers("d:/music_library")) << "is made when it is first used";
    for (const std::string& folder : {home, home + "/log", std::string("d:/../log"), folder_, music, std::string("/"),
                                      std::string("/etc"), std::string("")}) {
        EXPECT_FALSE(platform::IsOpenToOthers(folder)) << folder;
    }

    ASSERT_TRUE(platform::MakeFolders("d:/"));
    std::filesystem::create_directory_symlink(music, link);
    for (const std::string& folder : {std::string("d:/archive"), std::string("d:/archive/new"), music + "/jazz"}) {
        EXPECT_TRUE(platform::IsOpenToOthers(folder)) << folder;
    }
    std::filesystem::remove(link);
    std::filesystem::create_directory_symlink(folder_, link);
    EXPECT_TRUE(platform::IsOpenToOthers("d:/archive/music"));
    for (const char* const folder : {"d:/archive", "d:/archive/home", "d:/archive/home/log"}) {
        EXPECT_FALSE(platform::IsOpenToOthers(folder)) << folder;
    }
}

TEST_F(ForeignFile, TheEnginesOwnSecretsOnADriveStayClosed) {
    platform::SetHomeFolder(folder_ + "/home");
    ASSERT_TRUE(platform::MakeFolders("d:/snmp") && platform::WriteWholeFile("d:/snmp/snmpd.conf", "word"));
    std::filesystem::create_directory_symlink(folder_ + "/home/drive_d/snmp", folder_ + "/home/drive_d/link");
    EXPECT_EQ(platform::ReadForeignFile("d:/link/snmpd.conf", 9), "word");
    platform::CloseFileToForeignTexts("d:/snmp/snmpd.conf");
    EXPECT_EQ(platform::ReadForeignFile("d:/link/snmpd.conf", 9), std::nullopt);
    for (const char* const folder : {"d:/", "d:/snmp", "d:/link", "d:/snmp/below"})
        EXPECT_TRUE(platform::LeadsToClosedFile(folder)) << folder;
    EXPECT_FALSE(platform::LeadsToClosedFile("d:/music_library"));
    platform::CloseFileToForeignTexts("");
}

}  // namespace
