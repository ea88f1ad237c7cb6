#include <gtest/gtest.h>

#include "nfcommonlib/data/buffers/StateHold.h"
#include "nfcommonlib/data/numbers/Colours.h"
#include "nfcommonlib/system/files/ProgramFolders.h"
#include "nfcommonlib/system/machine/SystemErrors.h"
#include "platform/files/File.h"

TEST(StateHold, HoldsForItsTimeAcrossTheClocksWrap) {
    for (const platform::TickMs start : {0u, 10000u, 0xFFFFFF00u}) {
        CStateHold hold(1000);
        EXPECT_FALSE(hold.UpdateChanged(false, start));
        EXPECT_TRUE(hold.UpdateChanged(true, start));
        EXPECT_FALSE(hold.UpdateChanged(false, start + 999));
        EXPECT_TRUE(hold.IsSet());
        EXPECT_TRUE(hold.UpdateChanged(false, start + 1000));
        EXPECT_FALSE(hold.Update(false, start + 0x90000000));
    }
    CState state;
    EXPECT_TRUE(state.Set(5));
    EXPECT_FALSE(state.Set(5));
    EXPECT_TRUE(state.Set(7));
    EXPECT_EQ(state.GetPrevious(), 5);
}

TEST(ProgramFolders, StandBesideTheProgram) {
    const std::string folder = GetModuleFolder();
    EXPECT_TRUE(folder.ends_with("/"));
    EXPECT_TRUE(platform::FolderExists(folder));
    EXPECT_EQ(GetModulePathWithSuffix("_devtweak", ".ini"), folder + "nfcommonlib_tests_devtweak.ini");
}

TEST(SystemErrors, EndInACarriageReturn) {
    EXPECT_EQ(FormatSystemError(2), "The system cannot find the file specified.\r");
    EXPECT_EQ(FormatSystemError(-12345), "NULL");
    EXPECT_EQ(SetupApiErrorToHResult(0xE0000203), 0x800F0203u);
    EXPECT_EQ(SetupApiErrorToHResult(5), 5u);
}

TEST(Colours, Scale) {
    EXPECT_EQ(ScaleRgbColour(0xFF804020, 2.5f), 0x00FFA050u);
    EXPECT_EQ(ScaleRgbColour(0x808080, 0.5f), 0x404040u);
}
