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

// A file system holds any bytes but "/" and zero.
TEST(TextCodec, NamesComeBackWhateverBytesTheyHave) {
    for (const std::string name : {"S\u00F6ng \u20AC?.mp3", "\u041F\u0435\u0441\u043D\u044F 1", "\U0001F3B5\xA0",
                                   "caf\xE9", "\u0090041F", "\xED\xA0\xBD\xED\xB8\x80", "a\xC3"}) {
        EXPECT_EQ(Utf8FromText(TextFromName(name)), name);
    }
    std::string bytes;
    for (int c = 255; c > 0; --c) bytes += static_cast<char>(c);
    EXPECT_EQ(Utf8FromText(TextFromName(bytes)), bytes);
    EXPECT_EQ(TextFromName("S\u00F6ng \u20AC?"), "S\xF6ng \x80?");
    EXPECT_EQ(TextFromName("\u0416\u0416.mp3"),
              "\x90"
              "0416\x90"
              "0416.mp3");
    // Nothing from outside can hide a character that is looked for before a path is used.
    for (const std::string text : {"\x90"
                                   "002F",
                                   "\x90"
                                   "0000",
                                   "\x90"
                                   "DC2F",
                                   "\x90"
                                   "D83D",
                                   "\x90"
                                   "04"}) {
        EXPECT_EQ(Utf8FromText(text), "\u0090" + text.substr(1));
    }
}

TEST(TextCodec, WhatGoesOutsideComesBack) {
    for (const std::string text : {"", "plain", "K\xF6ln", "\x84Spa\xDF\x93", "Viel Spa\xDF\x85", "CAF\xC9\x92S",
                                   "PER\xD2\xA0!", "MEN\xDC\x99"}) {
        EXPECT_EQ(TextForOutside(text), text);
        EXPECT_EQ(TextFromOutside(text), text);
    }
    // The first looks like UTF-8 in Windows-1252, the others have letters that it lacks.
    for (const std::string utf8 : {"KL\u00C4\u2026", "KL\u00CD\u010C", "\u00C9 \U0001F3B5",
                                   "G\u0259nc\u0259 \u07D2\u07DE", "FM\u0645\u0635\u0631"}) {
        const std::string text = TextFromOutside(utf8);
        EXPECT_EQ(TextForOutside(text), utf8);
        EXPECT_EQ(Utf8FromText(text), utf8);
    }
    for (const char* const name : {"\u00E9\xA0", "f\u0252"}) {
        const std::string text = TextFromName(name);
        EXPECT_EQ(TextFromOutside(TextForOutside(text)), text);
    }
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

TEST(TextCodec, AByteOrderMarkTellsHowATextIsWritten) {
    using namespace std::string_literals;
    const std::pair<std::string, std::string> cases[] = {
        {"\xEF\xBB\xBFZo\u00EB", "Zo\u00EB"},
        {"\xFF\xFEZ\0\x61\x01\x3D\xD8\xB5\xDF!\0"s, "Z\u0161?!"},
        {"\xFE\xFF\0Z\x01\x61\0"s, "Z\u0161"},  // cut
        {"Zo\xEB", "Zo\xEB"},
        {"", ""},
    };
    for (const auto& [bytes, text] : cases) EXPECT_EQ(DropByteOrderMark(bytes), text);
}
