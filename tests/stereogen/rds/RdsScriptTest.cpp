#include <filesystem>

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "platform/files/File.h"
#include "stereogen/rds/RdsTestBench.h"
#include "stereogen/rds/text/RdsScript.h"
#include "stereogen/rds/text/RdsTextSlot.h"
#include "support/TempFolder.h"

using testing::ElementsAre;

namespace {

constexpr platform::SystemTime kMorning = {.year = 2026, .month = 3, .day = 7, .hour = 9, .minute = 5, .second = 7};

RDS::Next WaitForItem(RDS& script) {
    RDS::Next next = script.NextItem(kMorning);
    for (int i = 0; next == RDS::Next::Busy && i < 30000; ++i) {
        platform::SleepMs(1);
        next = script.NextItem(kMorning);
    }
    return next;
}

// All pages of a pass as "text|seconds|transmissions", items parted by "/".
std::string Show(const std::string& text, int width = 8) {
    RDS script(false);
    script.SetScript(text);
    RdsTextSlot slot(width, width == 8);
    std::string shown;
    while (WaitForItem(script) == RDS::Next::Item) {
        RdsBuildSegments(slot, script.GetItem(), 3.0f, width == 8);
        if (!shown.empty()) shown += "/ ";
        for (int i = 0; i < slot.GetCount(); ++i) {
            char timing[32];
            std::snprintf(timing, sizeof(timing), "|%g|%d ", slot.GetTiming(i).minimumSeconds,
                          slot.GetTiming(i).repeatCount);
            shown += std::string(slot.GetSegment(i)) + timing;
        }
    }
    return shown;
}

}  // namespace

TEST(RdsScript, CutsTextsIntoTimedPages) {
    struct Case {
        const char* script;
        const char* shown;
    };
    const Case cases[] = {
        {"HELLO", " HELLO  |0|-1 "},
        {"2s:HELLO", " HELLO  |2|-1 "},
        {"2s:NEWS/2s:AT/2s:NINE", "  NEWS  |2|-1 /    AT   |2|-1 /   NINE  |2|-1 "},
        {"HELLO WORLD FROM US", " HELLO  |3|-1  WORLD  |3|-1 FROM US |3|-1 "},
        {"INTERNATIONAL NEWS", "INTERNAT|3|-1 IONAL   |3|-1   NEWS  |3|-1 "},
        {"<:ABCDEFGHIJ", "ABCDEFGH|-1|2 BCDEFGHI|-1|2 CDEFGHIJ|-1|2 "},
        {">:ABCDEFGHIJ", "CDEFGHIJ|-1|2 BCDEFGHI|-1|2 ABCDEFGH|-1|2 "},
        {"<<:ABCDEFGHIJK", "ABCDEFGH|-1|2 CDEFGHIJ|-1|2 EFGHIJK |-1|2 "},
        {"<1=1.5s,-1=1.5s:ABCDEFGHIJ", "ABCDEFGH|1.5|-1 BCDEFGHI|-1|2 CDEFGHIJ|1.5|-1 "},
        {"<1=1.5s,2..-2=2t,-1=1.5s,=9s:ABCDEFGHIJ", "ABCDEFGH|1.5|-1 BCDEFGHI|-1|2 CDEFGHIJ|1.5|-1 "},
        {"|1s3t:ONE TWO THREE", "ONE TWO |1|3 THREE   |1|3 "},
        {"||:A BC", "A       |3|-1 BC      |3|-1 "},
        {"<||:BROADCAST TO", "BROADCAS|-1|2 ROADCAST|-1|2 TO      |3|-1 "},
        {"AB\\/CD\\:E", "AB/CD:E |0|-1 "},
        {"1s:\\T2h\\:\\T02m\\:\\T02s", " 9:05:07|1|-1 "},
        {"\\T1u\\Ta\\D2y\\Dm\\TX", " 9a263- |0|-1 "},
        {"A//B", "   A    |3|-1 / /    B    |3|-1 "},
        {"\\", ""},
    };
    for (const auto& [script, shown] : cases) EXPECT_EQ(Show(script), shown) << script;
    EXPECT_EQ(Show("ABC", 64).substr(0, 6), "ABC \r\r");
}

using RdsScriptFiles = CTempFolderTest;

TEST_F(RdsScriptFiles, ShowsFilesButNoneOfTheProgramsOwn) {
    ASSERT_TRUE(platform::MakeFolders(folder_ + "/drive_d"));
    ASSERT_TRUE(platform::WriteWholeFile("d:/now.txt", "ab\r\ncd"));
    ASSERT_TRUE(platform::WriteWholeFile("d:/items.txt", "one/two"));
    ASSERT_TRUE(platform::WriteWholeFile("d:/self.txt", "x\\f\"d:/self.txt\""));
    ASSERT_TRUE(platform::WriteWholeFile("engine.ini", "password"));
    ASSERT_TRUE(platform::WriteWholeFile("d:/caf\xE9.txt", "\xEF\xBB\xBFZo\xC3\xAB"));

    EXPECT_EQ(Show("\\R\"d:\\now.txt\"!"), " ABCD!  |3|-1 ");
    EXPECT_EQ(Show("\\r\"d:\\now.txt\"\\R\"d:\\none\""), "  abcd  |3|-1 ");
    EXPECT_EQ(Show("\\r\"d:\\caf\x82.txt\""), "  Zo\x93   |3|-1 ") << "in the RDS character set";
    ASSERT_TRUE(platform::WriteWholeFile("d:/utf16.txt", std::string("\xFF\xFEZ\0o\0\xEB\0", 8)));
    EXPECT_EQ(Show("\\r\"d:\\utf16.txt\""), "  Zo\x93   |3|-1 ");
    std::string longText = "Z";
    while (longText.size() < 100000) longText += "\xC3\xAB";
    ASSERT_TRUE(platform::WriteWholeFile("d:/long.txt", longText));
    EXPECT_EQ(Show("\\r\"d:\\long.txt\"").substr(0, 8), "Z\x93\x93\x93\x93\x93\x93\x93") << "cut within a letter";
    EXPECT_EQ(Show("\\F\"d:\\items.txt\" 3/4"), "  ONE   |3|-1 /  TWO 3  |3|-1 /    4    |3|-1 ");
    EXPECT_EQ(Show("\\f\"d:/self.txt\"").substr(0, 8), "xxxxxxxx") << "a file that names itself ends";
    EXPECT_EQ(Show("X\\R\"engine.ini\"\\R\"d:/../engine.ini\"\\R\"/dev/zero\""), "   X    |3|-1 ");
    EXPECT_EQ(RdsDropFileCommands("2s:A\\R\"f\"B\\\\F\"f\"\\T\\\\RD\"f\"/\\T2h FR"), "2s:AB\\T/\\T2h FR");
}

TEST_F(RdsScriptFiles, ShowsNothingBeyondTheDrives) {
    const std::string home = folder_ + "/home", playout = folder_ + "/playout";
    ASSERT_TRUE(platform::MakeFolders(home + "/drive_d") && platform::MakeFolders(playout));
    ASSERT_TRUE(platform::WriteWholeFile(playout + "/now", "song") && platform::WriteWholeFile(home + "/ini", "key"));
    platform::SetHomeFolder(home);
    std::filesystem::create_symlink(playout + "/now", home + "/drive_d/link");
    const auto show = [](const std::string& path) { return Show("X\\r\"" + path + "\"").substr(0, 8); };
    for (const std::string& path : {std::string("/etc/passwd"), playout + "/now", std::string("d:/link")}) {
        EXPECT_EQ(show(path), "   X    ") << path;
    }
    std::filesystem::create_directory_symlink(folder_, home + "/drive_p");
    EXPECT_EQ(show("p:/playout/now"), " Xsong  ") << "the operator has opened this folder";
    EXPECT_EQ(show("p:/home/ini"), "   X    ");
}

TEST(RdsScript, CollectsRadioTextPlusTags) {
    RDS script(true);
    script.SetScript("\\+TIold\\-:Now \\+TIplaying\\- \\+99x\\-/\\+TI\\-none");
    ASSERT_EQ(script.NextItem(kMorning), RDS::Next::Item);
    EXPECT_EQ(script.GetItem().text.Text(), "Now playing x-");
    const RtPlusTags* tags = script.GetRtPlusTags();
    ASSERT_TRUE(tags);
    EXPECT_TRUE((*tags)[1].valid);
    EXPECT_EQ((*tags)[1].start, 4);
    EXPECT_EQ((*tags)[1].Text(), "playing");
    ASSERT_EQ(script.NextItem(kMorning), RDS::Next::Item);
    EXPECT_EQ(script.GetRtPlusTags(), nullptr);
}

TEST(RdsScript, ANewTextDoesNotWaitForFilesOfTheOldOne) {
    std::string slow = "OLD";
    while (slow.size() < 8000) slow += "\\R\"/no/such/file\"";
    RDS script(false);
    script.SetScript(slow);
    ASSERT_EQ(script.NextItem(kMorning), RDS::Next::Busy);
    script.SetScript("NEW");
    script.Restart();
    ASSERT_EQ(script.NextItem(kMorning), RDS::Next::Item) << "at once";
    EXPECT_EQ(script.GetItem().text.Text(), "NEW");

    script.SetScript("NEXT\\R\"/no/such/file\"");
    script.Restart();
    ASSERT_EQ(WaitForItem(script), RDS::Next::Item);
    EXPECT_EQ(script.GetItem().text.Text(), "NEXT") << "the old item is dropped when it comes";
}

TEST(RdsScript, TakesANewTextAtItsEndOrWhenAsked) {
    RdsTestBench bench;
    StGen_SetRdsGroupOption(bench.rds, false);
    const auto shown = [&](int groups) {
        bench.Take(groups);
        std::string text;
        bool changed;
        StGen_GetCurrentPsText(bench.rds, text, changed);
        return text;
    };
    StGen_SetPsText(bench.rds, "2s:ONE/2s:TWO", true);
    EXPECT_EQ(shown(1), "  ONE   ");
    StGen_SetPsText(bench.rds, "NEW", false);
    EXPECT_EQ(shown(15), "  ONE   ") << "for its two seconds";
    EXPECT_EQ(shown(18), "  TWO   ");
    EXPECT_EQ(shown(25), "  NEW   ");
    StGen_SetPsText(bench.rds, "60s:LONG", true);
    shown(5);
    StGen_SetPsText(bench.rds, "NOW", true);
    EXPECT_EQ(shown(8), "  NOW   ");
}
