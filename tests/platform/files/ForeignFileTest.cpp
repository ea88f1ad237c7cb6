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
    std::filesystem::rename(home + "/drive_d", home + "/DRIVE_D");  // as copies over other systems may have it
    EXPECT_TRUE(platform::IsOpenToOthers("d:/music_library"));
}

TEST_F(ForeignFile, APathLeadsOverAMediumHoweverItIsWritten) {
    const std::string home = folder_ + "/home";
    platform::SetHomeFolder(home);
    ASSERT_TRUE(platform::MakeFolders("d:/tools") && platform::MakeFolders("bin") && platform::MakeFolders("e:/"));
    std::filesystem::create_symlink("../drive_d/tools", home + "/bin/tools");
    std::filesystem::create_symlink("/bin/sh", home + "/drive_d/shell");
    std::filesystem::create_symlink(home + "/drive_d/shell", home + "/bin/shell");
    std::filesystem::create_symlink("loop", home + "/bin/loop");
    std::filesystem::remove(home + "/drive_e");
    std::filesystem::create_symlink("/", home + "/drive_e");
    for (const std::string& path :
         {std::string("D:\\new"), std::string("bin/../drive_d/new"), home + "/drive_d/new",
          std::string("bin/tools/new"), std::string("bin/shell"), std::string("e:/bin/sh"),
          std::string("/media/usb/new"), std::string("/home/../media/new"), std::string("//run/./media/user/new")}) {
        EXPECT_TRUE(platform::LeadsOverMedium(path)) << path;
    }
    for (const char* const path : {"bin/new", "/bin/sh", "/mediator/new", "bin/loop", ""}) {
        EXPECT_FALSE(platform::LeadsOverMedium(path)) << path;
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
