#include <gtest/gtest.h>

#include "stereogen/rds/text/RdsCharset.h"

TEST(RdsCharset, ConvertsTextsBothWays) {
    EXPECT_EQ(Utf8TextToRds("Caf\xC3\xA9 \xE2\x82\xAC"
                            "5"),
              "Caf\x82 E5");
    EXPECT_EQ(Utf8TextToRds("\xE9"), "\x82") << "not UTF-8, so Windows-1252";
    EXPECT_EQ(Utf8TextToRds("\xC3\x9E\xC3\xBE$`"), "\xE8\xF8\xAB'");
    EXPECT_EQ(Utf8TextToRds("Don\x92t \x96 \x84Ja\x93"), "Don't - \"Ja\"") << "as word processors write";
    EXPECT_EQ(Utf8TextToRds("\x8Akoda \x8C\x9C \x9Ei\x9Eka \xA1Hola!"), "\xCCkoda \xE3\xF3 \xDDi\xDDka \x8EHola!");
    EXPECT_EQ(Utf8TextToRds("Dvo\xC5\x99\xC3\xA1k \xD0\x96"), "Dvo\xDA\x80k ?") << "without a place in Windows-1252";
    EXPECT_EQ(RdsTextToLatin("\x8A\x8B\x24\xAB\x60\xE8\xDC\xDA"), "\xD1\xC7\xA4$ \xDE\x9Ar");
    const std::string zero(1, '\0');
    EXPECT_EQ(RdsTextToLatin(Utf8TextToRds(zero)), zero);
    for (int character = 0xA1; character < 0x100; ++character) {
        const uint8_t code = RdsLatinToRds(static_cast<uint8_t>(character));
        if (code == ' ' || code == '\'') continue;
        EXPECT_EQ(RdsRdsToLatin(code), character);
    }
}
