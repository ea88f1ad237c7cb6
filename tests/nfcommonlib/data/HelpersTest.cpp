#include <gtest/gtest.h>

#include "nfcommonlib/data/numbers/BlockSplit.h"
#include "nfcommonlib/data/numbers/Colours.h"
#include "nfcommonlib/data/numbers/MathHelpers.h"

TEST(Colours, Blend) {
    EXPECT_EQ(BlendColours(0xFF102030, 0xFF405060, 0.0f), 0x405060u);
    EXPECT_EQ(BlendColours(0xFF102030, 0xFF405060, 1.0f), 0x102030u);
    EXPECT_EQ(SwapRedBlue(0xFF102030), 0xFF302010u);
}

// However a length is cut, the blocks lie end to end, cover it all and never exceed the maximum.
TEST(BlockSplit, CoversTheTotal) {
    const struct {
        int total, maximum, fixedLength, count;
    } kCases[] = {
        {300, 128, 64, 3},   {1000, 128, 64, 8}, {256, 128, 64, 2},  {10, 128, 64, 1},   {0, 128, 64, 0},
        {7691, 768, 64, 11}, {600, 256, 256, 0}, {512, 256, 256, 2}, {100, 256, 256, 0}, {5, 0, 0, 0},
    };
    for (const auto& entry : kCases) {
        CBlockSplit split;
        split.Init(entry.total, entry.maximum, entry.fixedLength);
        int covered = 0, count = 0;
        while (split.Next()) {
            EXPECT_EQ(split.offset, covered);
            EXPECT_LE(split.length, entry.maximum);
            covered += split.length;
            ++count;
        }
        EXPECT_EQ(count, entry.count) << entry.total;
        EXPECT_EQ(covered, entry.count ? entry.total : 0);
    }
}

TEST(MathHelpers, RoundsToSignificantDigits) {
    EXPECT_DOUBLE_EQ(RoundSignificant(123.456, 3), 123);
    EXPECT_DOUBLE_EQ(RoundSignificant(0.0123, 2), 0.012);
    EXPECT_DOUBLE_EQ(RoundSignificant(2.5, 1), 3);
    EXPECT_DOUBLE_EQ(RoundSignificant(-100, 3), -100);
    EXPECT_EQ(RoundSignificant(0, 3), 0);
}
