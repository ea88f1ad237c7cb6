#include <gtest/gtest.h>

#include "stereogen/rds/text/RdsCharset.h"

TEST(RdsCharset, ConvertsTextsBothWays) {
    EXPECT_EQ(Utf8TextToRds("Caf\xC3\xA9 \xE2\x82\xAC"
                            "5"),
              "Caf\x82 E5");
    EXPECT_EQ(Utf8TextToRds("\xE9"), "\x82") << "not UTF-8, so Windows-1252";
    EXPECT_EQ(Utf8TextToRds("\xC3\x9E\xC3\xBE$`"), "\xE8\xF8\xAB'");
    EXPECT_EQ(Utf8TextToRds("Don\x92t \x96 \x84Ja\x93"), "Don't - \"Ja\"") << "as word processors write";
    EXPECT_EQ(RdsTextToLatin("\x8A\x8B\x24\xAB\x60\xE8"), "\xD1\xC7\xA4$ \xDE");
    const std::string zero(1, '\0');
    EXPECT_EQ(RdsTextToLatin(Utf8TextToRds(zero)), zero);
    for (int code = 0; code < 256; ++code) {
        const uint8_t shown = RdsRdsToLatin(static_cast<uint8_t>(code));
        if (shown == ' ') continue;
        EXPECT_EQ(RdsLatinToRds(shown), code);
    }
}
