#include <gtest/gtest.h>

#include "nfcommonlib/idle/text/KeyValueVector.h"
#include "nfcommonlib/idle/text/KeywordReplacement.h"
#include "nfcommonlib/idle/text/StringList.h"
#include "nfcommonlib/idle/text/TextForms.h"
#include "nfcommonlib/idle/text/TimeTexts.h"

namespace {

TEST(TextForms, ByteSizesChangeTheirUnitAtPowersOf1024) {
    const std::pair<int64_t, const char*> cases[] = {{-5, "-5 Bytes"},       {1023, "1023 Bytes"},
                                                     {1024, "1 KB"},         {1073741823, "1023 MB"},
                                                     {1073741824, "1.0 GB"}, {int64_t{11} << 29, "5.5 GB"}};
    for (const auto& [bytes, text] : cases) EXPECT_EQ(FormatByteSize(bytes), text);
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

TEST(KeyValueVector, ParsesQueries) {
    const struct {
        const char* query;
        int count;
        const char *key, *value;
    } cases[] = {
        {"a=1&B=2", 2, "b", "2"},    {"a=1&B=2", 2, "c", ""},    {"x=1=2", 1, "x=1", "2"},
        {"flag&a=1", 2, "flag", ""}, {"n=a%20b", 1, "n", "a b"}, {"n=a%3Db", 1, "n", "a=b"},
        {"n=a+b", 1, "n", "a+b"},    {"a=1&&b=2", 3, "b", "2"},  {"", 0, "", ""},
    };
    CStdStringKeyValueVector pairs;
    for (const auto& each : cases) {
        EXPECT_EQ(pairs.Parse(each.query), each.count) << each.query;
        EXPECT_EQ(pairs.GetValue(each.key), each.value) << each.query;
    }
}

TEST(StringList, SortsWithoutRegardToCase) {
    CListClass list;
    EXPECT_EQ(list.Add("A"), 1);
    list.Add("b");
    list.Sort(true);
    EXPECT_EQ(*list.GetItem(0), "b");
    EXPECT_EQ(list.GetItem(2), nullptr);
    EXPECT_EQ(list.GetItem(-1), nullptr);
}

}  // namespace
