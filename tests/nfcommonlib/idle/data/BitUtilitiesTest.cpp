#include <gtest/gtest.h>

#include "nfcommonlib/idle/data/BitUtilities.h"

TEST(BitUtilities, WordsAndPowers) {
    static_assert(CountSetBits(0xF0F0, 8) == 4 && CountSetBits(0xFFFFFFFF, 32) == 32 && CountSetBits(~0u, 40) == 40);
    static_assert(ExtractBits(0x12345678, 8, 8) == 0x56 && TestBit(0x80000000, 31) == 1);
    static_assert(BitIndex(0x300) == -1 && BitIndex(0x200) == 9 && BitIndex(0) == -1 && BitIndex(0x80000000) == 31);
    static_assert(NextPowerOfTwo(5) == 8 && NextPowerOfTwo(8) == 8 && NextPowerOfTwo(0) == 1);
    uint32_t word = 5;
    SetBit(word, 33, true);
    SetBit(word, 0, false);
    EXPECT_EQ(word, 6u);
}
