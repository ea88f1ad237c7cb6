#include <random>

#include <gtest/gtest.h>

#include "newframeworklib/groups/NfAdjLevels.h"
#include "newframeworklib/groups/NfParameterList.h"
#include "newframeworklib/params/NfParameter.h"

namespace {

TEST(AdjLevels, TextsComeBackAndDamageIsSeen) {
    std::minstd_rand random(1);
    for (const size_t length : {0, 1, 2, 3, 5000}) {
        std::string text;
        for (size_t i = 0; i < length; ++i) text += static_cast<char>('0' + random() % 70);
        std::string code = CNfAdjLevels::Encode(text);
        EXPECT_EQ(CNfAdjLevels::Decode(code), text);
        code[code.size() / 2] = code[code.size() / 2] == 'A' ? 'B' : 'A';
        EXPECT_EQ(CNfAdjLevels::Decode(code), "");
    }
    // Too short for the checksum.
    EXPECT_EQ(CNfAdjLevels::Decode("AAAA"), "");
    EXPECT_EQ(CNfAdjLevels::Decode("[[[["), "");
}

TEST(AdjLevels, TextsApplyWholeOrNotAtAll) {
    CNfParameter a(nullptr), b(nullptr);
    a.shortId = "1a";
    b.shortId = "1b";
    b.SetQuiet(7);
    CNfParameterList list;
    list.Add(&a);
    list.Add(&b);
    EXPECT_EQ(CNfAdjLevels::ListToText(list), "1a=0,1b=7");
    EXPECT_FALSE(CNfAdjLevels::ApplyText("1a=5,1b", list));
    EXPECT_EQ(a.GetValue(), 0);
    EXPECT_TRUE(CNfAdjLevels::ApplyText("1A=5,old=3,1b=6", list));
    EXPECT_EQ(CNfAdjLevels::ListToText(list), "1a=5,1b=6");
}

}  // namespace
