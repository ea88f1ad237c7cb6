#include <gtest/gtest.h>

#include "nfcommonlib/text/KeywordReplacement.h"
#include "nfcommonlib/text/StringAbbr.h"
#include "nfcommonlib/text/TextForms.h"
#include "nfcommonlib/text/TimeTexts.h"

namespace {

TEST(TextForms, ByteSizesChangeTheirUnitAtPowersOf1024) {
    const std::pair<int64_t, const char*> cases[] = {{-5, "-5 Bytes"},       {1023, "1023 Bytes"},
                                                     {1024, "1 KB"},         {1073741823, "1023 MB"},
                                                     {1073741824, "1.0 GB"}, {int64_t{11} << 29, "5.5 GB"}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(FormatByteSize(bytes), text);
    const uint8_t bytes[] = {0x0A, 0xFF};
    EXPECT_EQ(BytesToHex(bytes, true), "0A FF ");
}

TEST(TextForms, CharacterTables) {
    std::u16string title = u"it's 2ND \u00F6L-\u00DC\u00C4\u4E2Dx";
    TitleCaseWide(title);
    EXPECT_EQ(title, u"It's 2nd \u00D6l-\u00DC\u00E4\u4E2DX");

    std::string folded = "\xA1\xC5\xC7\xE9\xFF\x80~", shown = "\x93\xC9\x96\xF6\x94";
    FoldToAscii(folded);
    EXPECT_EQ(folded, "!ACey ~");
    ConvertToLcdCharset(shown);
    EXPECT_EQ(shown, "\"E-\xEF\"");

    std::string all;
    for (int c = 1; c < 256; ++c) all += static_cast<char>(c);
    std::string scrambled = all;
    ScrambleText(scrambled);
    EXPECT_NE(scrambled, all);
    ScrambleText(scrambled);
    EXPECT_EQ(scrambled, all);
}

TEST(KeywordReplacement, LeavesUnknownKeywordsAndDoesNotSearchWhatItFilledIn) {
    struct : CKeywordReplacement_Callback {
        bool OnKeyword(CKeywordReplacement&, int32_t, const std::string& keyword, std::string& output) override {
            if (keyword == "title") output = "<title>!";
            return keyword == "title" || keyword == "none";
        }
    } keywords;
    CKeywordReplacement replacer;
    replacer.SetCallback(&keywords, 0);
    std::string text = "<other> <none><title> <title";
    replacer.Replace(text);
    EXPECT_EQ(text, "<other> <title>! <title");
}

TEST(StringAbbr, SurvivesAsOneText) {
    CStringAbbr title, read;
    title.TextFromCommaSeparatedString("\"K\xF6ln, FM\", K\xF6ln FM, K\nFM, FM");
    title.Identifier = "id";
    title.Value2 = -2;
    EXPECT_EQ(title.GetMiddle(), "FM");
    const std::string stored = title.SerializeOutAsString();
    EXPECT_EQ(stored,
              "K\xF6ln, FMa\xB6K\xF6ln FMa\xB6K\nFMa\xB6"
              "FMa\xB6idb\xB6"
              "FFFFFFFEd\xB6");
    read.SerializeInFromString("\xB6newz\xB6" + stored + "cut");
    EXPECT_EQ(read, title);
    EXPECT_EQ(read.Identifier, "id");
}

TEST(UptimeClock, CountsAcrossTheWrapOfTheTicks) {
    constexpr uint64_t kDayMs = 86'400'000;
    platform::StopTicksForTest(true);
    platform::SetTickOffsetForTest(0);
    UptimeClock clock;
    std::string text;
    for (uint64_t day = 6; day <= 366; day += 40) {
        platform::SetTickOffsetForTest(static_cast<platform::TickMs>(day * kDayMs + 3'661'000));
        text = clock.Format();
    }
    platform::SetTickOffsetForTest(0);
    platform::StopTicksForTest(false);
    EXPECT_EQ(text, "1d 01:01:01");
}

}  // namespace
