#include <gtest/gtest.h>

#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfprocbase/NfProcBaseInitStruct.h"
#include "nfprocbase/start/HomePlace.h"
#include "platform/files/KnownFolders.h"
#include "support/TempFolder.h"

namespace {

TEST(ProgramBaseName, DropsWhatTellsCopiesApart) {
    EXPECT_EQ(ProgramBaseName("/opt/a.b/Corvex"), "Corvex");
    EXPECT_EQ(ProgramBaseName("Corvex_svc2.exe"), "Corvex_2");
    EXPECT_EQ(ProgramBaseName("Corvexapp"), "Corvex");
    EXPECT_EQ(ProgramBaseName("Corvex0"), "Corvex");
}

class HomePlace : public CTempFolderTest {};

TEST_F(HomePlace, OptionsGoBeforeSettingsAndDefaults) {
    const std::string data = platform::GetKnownFolders().localData + "/", folder = folder_ + "/x/";
    const struct {
        std::string commandLine, iniFolder, expectedFolder, expectedName;
    } cases[] = {
        {"run", "", data + "TestHost/", "TestHost"},
        {"run ini_base=" + folder + "unit7", "exe", folder, "unit7"},
        {"run ini_base=unit7", "exe", GetModuleFolder(), "unit7"},
        {"run ini_folder=" + folder_ + "/x", "exe", folder, "TestHost"},
        {"run", folder_ + "/x", folder, "TestHost"},
    };
    for (const auto& [commandLine, iniFolder, expectedFolder, expectedName] : cases) {
        SCOPED_TRACE(commandLine + " " + iniFolder);
        const NfHomePlace place = FindHomePlace(CNfProcBaseInitStruct(), {commandLine, iniFolder, "TestHost", "host"});
        EXPECT_EQ(place.folder, expectedFolder);
        EXPECT_EQ(place.uniqueName, expectedName);
        EXPECT_TRUE(platform::FolderExists(place.folder));
    }
}

}  // namespace
