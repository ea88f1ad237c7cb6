#include <gtest/gtest.h>

#include "platform/text/TextCodec.h"

using namespace platform;

TEST(TextCodec, EveryByteSurvivesBothWays) {
    std::string text;
    for (int c = 0; c < 256; ++c) text += static_cast<char>(c);
    EXPECT_EQ(TextFromUtf8(Utf8FromText(text)), text);
    EXPECT_EQ(TextFromUtf16(Utf16FromText(text)), text);
    EXPECT_EQ(Utf8FromText("\x80 \xB5 \xE9"), "\u20AC \u00B5 \u00E9");
}

TEST(TextCodec, ForeignAndBrokenCharactersBecomeQuestionMarks) {
    EXPECT_EQ(TextFromUtf8("\u0141\u00F3d\u017A \U0001F3B5"),
              "?\xF3"
              "d? ?");
    EXPECT_EQ(TextFromUtf16(u"\u0141 \U0001F3B5"), "? ?");
    struct {
        const char* bytes;
        const char* text;
    } const kBroken[] = {
        {"a\xC3", "a?"},               // cut
        {"\xC0\xAF", "??"},            // longer than needed
        {"\xED\xA0\x80", "???"},       // half of a UTF-16 pair
        {"\xF5\x80\x80\x80", "????"},  // above the last character
        {"\xE2\x82"
         "A",
         "??A"},
    };
    for (const auto& broken : kBroken) {
        EXPECT_FALSE(IsValidUtf8(broken.bytes));
        EXPECT_EQ(TextFromUtf8(broken.bytes), broken.text);
    }
    EXPECT_TRUE(IsValidUtf8("plain \u20AC"));
}
