#include <gtest/gtest.h>

#include "nfcommonlib/idle/text/StringHelpers.h"

TEST(IdleStringHelpers, BuffersAreNeverOverrun) {
    char buffer[5] = "abc";
    buffer[4] = '#';
    EXPECT_STREQ(SafeStrncat(buffer, "d", 4), "abc");
    EXPECT_EQ(UrlDecodeBuffer("%41+%42%43", 10, buffer, 4, true), 3);
    EXPECT_STREQ(buffer, "A B");
    EXPECT_EQ(UrlDecodeBuffer("%41", 2, buffer, 4, true), 2);
    EXPECT_STREQ(buffer, "%4");
    EXPECT_EQ(CopyWithoutCR("a\r\nbc", buffer, 4), 4);
    EXPECT_EQ(std::string(buffer, 5), "a\nbc#");
}

TEST(IdleStringHelpers, TakeTextsApart) {
    char list[] = ",,a;b,";
    char* context = nullptr;
    EXPECT_STREQ(StrTok(list, ",;", context), "a");
    EXPECT_STREQ(StrTok(nullptr, ",;", context), "b");
    EXPECT_EQ(StrTok(nullptr, ",;", context), nullptr);
    EXPECT_EQ(StrTok(nullptr, ",;", context), nullptr);

    char numbered[] = "Preset 012";
    unsigned number = 9;
    EXPECT_TRUE(SplitTrailingNumber(numbered, number));
    EXPECT_EQ(number, 12u);
    EXPECT_STREQ(numbered, "Preset ");
    EXPECT_FALSE(SplitTrailingNumber(numbered, number));
    EXPECT_EQ(number, 0u);
    EXPECT_DOUBLE_EQ(ParseVersionNumber("1.2.3"), 1.23);
}

TEST(IdleStringHelpers, Conversions) {
    const char* name = "A:/?\" b,c.d_\xE9\xDF\xD7\xFE\x80\n";
    EXPECT_EQ(MakeSafeIdentifier(name), "A--_' b,c.d_eSx___");
    char text[32];
    SafeTokenChars(name, text);
    EXPECT_STREQ(text, "A--_'_b_c_d_eSx___");

    EXPECT_EQ(Utf8ToAnsi("\u20AC1", text, sizeof text), 1);
    EXPECT_STREQ(text,
                 "\x80"
                 "1");
    EXPECT_EQ(Utf8ToAnsi("\xE9t\xE9", text, sizeof text), 0);
    EXPECT_STREQ(text, "\xE9t\xE9");
    EXPECT_EQ(ConvertCodePage("Bj\u00F6rk \u266B", kCodePageUtf8, kCodePageWindows1252), "Bj\xF6rk ?");
    EXPECT_EQ(ConvertCodePage("x", 932, kCodePageUtf8), "");

    char16_t wide[3];
    CopyNarrowToWide(
        "\xE9"
        "ab",
        wide, 3);
    EXPECT_EQ(std::u16string(wide), u"\u00E9a");
}
