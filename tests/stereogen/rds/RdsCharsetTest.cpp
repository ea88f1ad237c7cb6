#include <gtest/gtest.h>

#include "platform/text/TextCodec.h"
#include "stereogen/rds/text/RdsCharset.h"

TEST(RdsCharset, ConvertsTextsBothWays) {
    const std::pair<const char*, const char*> cases[] = {
        {"Caf\u00E9 \u20AC5", "Caf\x82 E5"},
        {"\u00DE\u00FE$`", "\xE8\xF8\xAB'"},
        {"CAF\u00C9\u2019S \u2013 \u201EJa\u201C\u2026", "CAF\xC2'S - \"Ja\"."},  // as word processors write
        {"\u0160koda \u0152\u0153 \u017Ei\u017Eka \u00A1Hola!", "\xCCkoda \xE3\xF3 \xDDi\xDDka \x8EHola!"},
        {"Dvo\u0159\u00E1k \u0110or\u0111e",
         "Dvo\xDA\x80k \xCEor\xDE"
         "e"},  // without a place in Windows-1252
        {"Wroc\u0142aw, G\u0119\u015B, \u0218i, \u00FF \u0416\U0001F3B5", "Wroclaw, Ge\xFC, \x8Ci, y ??"},
        {"Beyonce\u0301 A\u030A C\u030C l\u0301 x\u0323", "Beyonc\x82 \xE1 \xCB l x"},  // as some systems write accents
        {"\u0301", ""},
    };
    for (const auto& [utf8, codes] : cases) EXPECT_EQ(TextToRds(platform::TextFromName(utf8)), codes) << utf8;
    EXPECT_EQ(RdsTextToLatin("\x8A\x8B\x24\xAB\x60\xE8\xDC\xDA"), "\xD1\xC7\xA4$ \xDE\x9Ar");
    const std::string zero(1, '\0');
    EXPECT_EQ(RdsTextToLatin(TextToRds(zero)), zero);
    for (int character = 0xA1; character < 0x100; ++character) {
        const uint8_t code = RdsLatinToRds(static_cast<uint8_t>(character));
        if (code < 0x80) continue;
        EXPECT_EQ(RdsRdsToLatin(code), character);
    }
}
